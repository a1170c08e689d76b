"""
Plays games on small boards, of which there are no records, with a search whose first look is the network's:
selfplay.py NETWORK.pt SIZE PLAYOUTS MINUTES SEED (writes small/SIZE-SEED.npz)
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

KOMI = 7
TABLES = 32

torch.set_num_threads(1)
file, size, playouts, minutes, seed = sys.argv[1], int(sys.argv[2]), int(sys.argv[3]), float(sys.argv[4]), int(sys.argv[5])
net, _ = load(file, torch.bfloat16)
table = Table(TABLES, size, f"small/{size}-{seed}.npz")
owners = np.zeros(361, np.int8)
margin = ctypes.c_int()
end = time.time() + 60 * minutes
moves = 0
while time.time() < end:
    with torch.no_grad():
        chances = torch.softmax(net(fitting(table.look(), size))[0], 1).numpy()
    first_look = np.zeros((TABLES, 19, 19), np.float32)
    first_look[:, :size, :size] = chances[:, :-1].reshape(TABLES, size, size)
    for game in range(TABLES):
        moves += 1
        chance = ctypes.c_uint64(seed * 10**9 + moves)
        given = (address(first_look[game]), playouts, ctypes.c_float(KOMI), chance)
        if table.lib.advance(table.games, game, *given, address(owners), ctypes.byref(margin)):
            table.finish(game, margin.value, owners)
    table.save_now_and_then()
table.save()
