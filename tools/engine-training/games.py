"""Games of the network against itself, many at once, and the file that keeps them."""

import ctypes
import os
import time

import numpy as np

from native import address, library
from network import PLANES
from positions import planes_after


class Table:
    lib = library("games")
    lib.open_games.restype = ctypes.c_void_p

    def __init__(self, count, file):
        self.count, self.file = count, file
        self.games = ctypes.c_void_p(self.lib.open_games(count))
        self.planes = np.zeros((count, PLANES, 19, 19), np.uint8)
        self.line = np.zeros(600, np.uint16)
        self.moves, self.length, self.result, self.owner, self.begins = [], [], [], [], []
        self.first = [0] * count  # the first move of each game that is worth learning from
        self.saved = time.time()
        os.makedirs(os.path.dirname(file), exist_ok=True)

    def look(self):
        """The planes of all games."""
        for game in range(self.count):
            length = self.lib.moves_of(self.games, game, address(self.line))
            planes_after(self.line, length, 19, self.planes[game])
        return self.planes

    def finish(self, game, margin, owners):
        """Notes a game, with black's points less white's, and begins another one."""
        length = self.lib.moves_of(self.games, game, address(self.line))
        doubled = 2 * margin - 13
        self.moves.append(self.line[:length].copy())
        self.length.append(length)
        self.result.append((1 if doubled > 0 else -1, abs(doubled)))
        self.owner.append(owners.copy())
        self.begins.append(self.first[game])
        self.lib.restart(self.games, game)

    def save_now_and_then(self):
        if time.time() - self.saved > 45:
            self.save()
            print(len(self.length), "games", flush=True)

    def save(self):
        self.saved = time.time()
        if not self.length:
            return
        unfinished = self.file.replace(".npz", ".tmp.npz")
        np.savez(
            unfinished,
            moves=np.concatenate(self.moves),
            length=np.array(self.length, np.uint16),
            result=np.array(self.result, np.int16),
            owner=np.array(self.owner, np.int8),
            first=np.array(self.begins, np.uint16),
        )
        os.replace(unfinished, self.file)
