"""
Plays games on small boards, of which there are no records, with a search: selfplay.py NETWORK.pt SIZE LOOKS MINUTES SEED
(adds to self/SIZE-SEED.bin, see search.cpp). Looks at the network's file now and then, and plays with what learn.py makes
of it.
"""

import ctypes
import os

os.environ["OMP_NUM_THREADS"] = "1"

import sys
import time

import numpy as np
import torch

from native import address, library
from network import PLANES, load

TABLES = 256

torch.set_num_threads(1)
file, size, looks, minutes, seed = sys.argv[1], int(sys.argv[2]), int(sys.argv[3]), float(sys.argv[4]), int(sys.argv[5])
os.makedirs("self", exist_ok=True)
lib = library("search")
lib.open_table.restype = ctypes.c_void_p
# Two runs with one seed must not play the same games.
chance = ctypes.c_uint64(seed * 10**10 + int(time.time()))
table = ctypes.c_void_p(
    lib.open_table(TABLES, size, looks, chance, library("positions").position, f"self/{size}-{seed}.bin".encode())
)
planes = torch.empty((TABLES, size, size, PLANES), dtype=torch.bfloat16)
end = time.time() + 60 * minutes
net = changed = None
number = 0
while time.time() < end:
    if number % 500 == 0 and os.path.getmtime(file) != changed:
        changed = os.path.getmtime(file)
        net, _ = load(file, torch.bfloat16)
    if number % 5000 == 0:
        print(lib.finished(table), "games", flush=True)
    number += 1
    lib.ask(table, address(planes))
    with torch.no_grad():
        moves, lead, spread, _ = net(planes.permute(0, 3, 1, 2))
    lib.answer(table, address(moves.contiguous()), address(lead.contiguous()), address(spread.contiguous()))
lib.finished(table)
