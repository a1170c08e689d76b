"""Turns packed games into what the training reads: unpack.py games.xz (writes games/NN.npz)."""

import lzma
import os
import sys

import numpy as np

content = lzma.decompress(open(sys.argv[1], "rb").read())
count = int(np.frombuffer(content, np.uint32, 1)[0])
length = np.frombuffer(content, np.uint16, count, 4)
result = np.frombuffer(content, np.int16, 2 * count, 4 + 2 * count).reshape(count, 2)
points = np.frombuffer(content, np.uint8, -1, 4 + 6 * count).reshape(-1, 2)
moves = points[:, 1].astype(np.uint16) * 19 + points[:, 0]
start = np.concatenate([[0], np.cumsum(length.astype(int))])

os.makedirs("games", exist_ok=True)
for first in range(0, count, 8000):
    end = min(count, first + 8000)
    part = {"moves": moves[start[first] : start[end]], "length": length[first:end], "result": result[first:end]}
    np.savez(f"games/{first // 8000:02}.npz", **part)
