"""Finds out who owned what at the end of the games: owners.py (writes owners/NN.npz: numbers of games, 361 owners each)."""

import ctypes
import multiprocessing
import os

import numpy as np

from native import address, library
from positions import FILES, Games

lib = library("owners")
PLAYOUTS = 32


def find(file):
    games = Games([file])
    count = len(games.length)
    owners = np.zeros((count, 361), np.int8)
    known = np.zeros(count, np.uint8)
    given = (games.moves, games.start, games.length, games.result)
    lib.owners(*map(address, given), ctypes.c_int64(count), PLAYOUTS, address(owners), address(known))
    numbers = np.flatnonzero(known)
    np.savez("owners/" + os.path.basename(file), game=numbers.astype(np.int32), owner=owners[numbers])
    return len(numbers), count


if __name__ == "__main__":
    os.makedirs("owners", exist_ok=True)
    with multiprocessing.Pool(4) as pool:
        found = np.array(pool.map(find, FILES, 1))
    print("owners of", found[:, 0].sum(), "of", found[:, 1].sum(), "games")
