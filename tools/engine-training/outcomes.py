"""
Plays games of people on at first sight, to learn how much a position is worth: outcomes.py NETWORK.pt MINUTES SEED (writes
ends/SEED.npz). People hardly ever waste a move, so in most of these games one side does, up to four times: it passes, or
plays where nobody would. Only what comes after that is learnt from.
"""

import ctypes
import os

os.environ["OMP_NUM_THREADS"] = "1"

import sys
import time

import numpy as np
import torch

from games import Table
from native import address
from network import fitting, load
from positions import FILES, HELD_OUT, Games

PASS = 361
NEVER = -1e9
GAMES = 64

torch.set_num_threads(1)
file, minutes, seed = sys.argv[1], float(sys.argv[2]), int(sys.argv[3])
net, _ = load(file, torch.bfloat16)
table = Table(GAMES, f"ends/{seed}.npz")
random = np.random.default_rng([seed, int(time.time())])
people = Games([file for file in FILES if file not in HELD_OUT])
given_up = np.flatnonzero(people.result[:, 1] == 0)
sensible = np.zeros((GAMES, 361), np.uint8)
owners = np.zeros(361, np.int8)
unsettled = ctypes.c_int()
edge = np.ones((19, 19), bool)
edge[1:18, 1:18] = False
edge = edge.flatten()

# Where stones are given, the first ones first.
GIVEN = [(15, 3), (3, 15), (15, 15), (3, 3), (3, 9), (15, 9), (9, 3), (9, 15), (9, 9)]

turns = np.zeros(GAMES, int)
wasted_turns = [()] * GAMES
winner = np.zeros(GAMES, int)  # as people saw it; 0 when nobody knows


def put(game, move):
    table.lib.put(table.games, game, int(move))
    turns[game] += 1


def begin(game):
    """Mostly anywhere in the first 200 moves; sometimes where people gave up, or with stones given to black."""
    kind = random.random()
    turns[game] = winner[game] = 0
    wasted_turns[game] = ()
    if kind < 0.1:
        for index, (x, y) in enumerate(GIVEN[: random.integers(1, 10)]):
            if index > 0:
                put(game, PASS)
            put(game, 19 * y + x)
        table.first[game] = turns[game]
        return
    is_given_up = kind < 0.2
    number = random.choice(given_up) if is_given_up else random.integers(len(people.length))
    length = int(people.length[number])
    for move in people.moves[people.start[number] :][: length if is_given_up else random.integers(min(length, 200))]:
        put(game, move)
    if is_given_up:
        winner[game] = people.result[number, 0]
    elif random.random() < 0.6:
        wasted_turns[game] = turns[game] + random.integers(2) + 2 * np.arange(random.integers(1, 5))
    table.first[game] = wasted_turns[game][-1] + 1 if len(wasted_turns[game]) else turns[game]


def wasted(game):
    kind = random.random()
    points = np.flatnonzero((sensible[game] > 0) & (edge | (kind < 0.7)))
    return PASS if kind < 0.4 or len(points) == 0 else int(random.choice(points))


def choose(planes):
    """Draws a move for each game, rather the likeliest ones."""
    with torch.no_grad():
        appeal = net(fitting(planes))[0].numpy()
    appeal[:, :361][sensible == 0] = NEVER
    appeal[:, PASS] = -50  # Who has a move plays on.
    appeal -= appeal.max(1, keepdims=True)
    appeal[appeal < np.log(0.1)] = NEVER
    chances = np.cumsum(np.exp(appeal * 4), 1)
    return (chances < random.random(GAMES)[:, None] * chances[:, -1:]).sum(1).clip(0, PASS)


for game in range(GAMES):
    begin(game)
end = time.time() + 60 * minutes
number = 0
while time.time() < end:
    planes = table.look()
    table.lib.sensible(table.games, GAMES, address(sensible))
    moves = choose(planes)
    for game in range(GAMES):
        number += 1
        move = wasted(game) if turns[game] in wasted_turns[game] else int(moves[game])
        put(game, move)
        if turns[game] < 180 or (turns[game] % 8 and move != PASS) or turns[game] <= table.first[game]:
            continue
        table.lib.count(table.games, game, 12, ctypes.c_uint64(number), ctypes.byref(unsettled))
        if unsettled.value < 4 or turns[game] > 577 or move == PASS:
            margin = table.lib.settle(table.games, game, 32, ctypes.c_uint64(number), address(owners))
            if winner[game] * (margin - 6.5) >= 0:
                table.finish(game, margin, owners)
            else:
                table.lib.restart(table.games, game)
            begin(game)
    table.save_now_and_then()
table.save()
