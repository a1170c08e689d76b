"""
Plays games at first sight, to learn how positions end: outcomes.py NETWORK.pt MINUTES SEED (writes ends/SEED.npz). Most go
on from where people gave up. So that the others are not all close, a side wastes a move now and then in half of them: it
passes, or plays on the edge, where stones do nothing early in a game.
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

torch.set_num_threads(1)
file, minutes, seed = sys.argv[1], float(sys.argv[2]), int(sys.argv[3])
count = 64
net, _ = load(file, torch.bfloat16)
table = Table(count, f"ends/{seed}.npz")
random = np.random.default_rng(seed)
sensible = np.zeros((count, 361), np.uint8)
owners = np.zeros(361, np.int8)
unsettled = ctypes.c_int()


edge = np.ones((19, 19), bool)
edge[1:18, 1:18] = False
edge = edge.flatten()


def some_turns():
    """When one side wastes its moves."""
    if random.random() < 0.5:
        return ()
    return tuple(2 * random.integers(0, 30, random.integers(1, 4)) + random.integers(2))


def wasted(game):
    useless = np.flatnonzero(edge & (sensible[game] > 0))
    return PASS if random.random() < 0.4 or len(useless) == 0 else int(random.choice(useless))


def choose(planes, turns):
    """Draws moves by their chances; after the opening rather the likeliest."""
    with torch.no_grad():
        said = net(fitting(planes))[0].numpy()
    appeal = said.copy()
    appeal[:, :361][sensible == 0] = NEVER
    appeal[:, PASS] = -50  # Who has a move plays on.
    appeal -= appeal.max(1, keepdims=True)
    appeal[appeal < np.log(0.1)] = NEVER
    chances = np.cumsum(np.exp(appeal * np.where(turns < 36, 1, 2)[:, None]), 1)
    return (chances < random.random(count)[:, None] * chances[:, -1:]).sum(1).clip(0, PASS)


def begin(game):
    if random.random() < 0.75:
        number = random.choice(given_up)
        line = people.moves[people.start[number] :][: people.length[number]]
        for move in line:
            table.lib.put(table.games, game, int(move))
        turns[game] = len(line)
        wasted_turns[game] = ()
        winner[game] = people.result[number, 0]
    else:
        turns[game] = 0
        winner[game] = 0
        wasted_turns[game] = some_turns()


people = Games([file for file in FILES if file not in HELD_OUT])
given_up = np.flatnonzero(people.result[:, 1] == 0)
turns = np.zeros(count, int)
wasted_turns = [()] * count
winner = np.zeros(count, int)  # as people saw it; 0 when nobody knows
for game in range(count):
    begin(game)
end = time.time() + 60 * minutes
number = 0
while time.time() < end:
    planes = table.look()
    for game in range(count):
        table.lib.sensible(table.games, game, address(sensible[game]))
    moves = choose(planes, turns)
    for game in range(count):
        number += 1
        move = wasted(game) if turns[game] in wasted_turns[game] else int(moves[game])
        table.lib.put(table.games, game, move)
        turns[game] += 1
        if turns[game] < 180 or (turns[game] % 6 and move != PASS):
            continue
        table.lib.count(table.games, game, 16, ctypes.c_uint64(number), ctypes.byref(unsettled))
        if unsettled.value < 4 or turns[game] > 577 or move == PASS:
            margin = table.lib.settle(table.games, game, 32, ctypes.c_uint64(number), address(owners))
            if winner[game] * (margin - 6.5) >= 0:
                table.finish(game, margin, owners)
            else:
                table.lib.restart(table.games, game)
            begin(game)
    table.save_now_and_then()
table.save()
