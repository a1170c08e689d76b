"""Random positions out of packed games, see README.md for the files."""

import ctypes
import glob
import os

import numpy as np

from native import address, library
from network import PLANES

lib = library("positions")
FILES = sorted(glob.glob("games/*.npz"))
HELD_OUT = FILES[::12][:2]  # games that training never sees
UNKNOWN = 127


class Games:
    def __init__(self, files, owners=False):
        parts = [np.load(file) for file in files]

        def joined(name):
            return np.concatenate([part[name] for part in parts])

        self.moves = joined("moves")
        self.length = joined("length").astype(np.uint16)
        self.result = np.ascontiguousarray(joined("result").astype(np.int16))
        self.start = np.concatenate([[0], np.cumsum(self.length.astype(np.int64))[:-1]]).astype(np.int64)
        self.first = joined("first").astype(np.uint16) if "first" in parts[0] else None
        self.owners = self.owner_of = None
        if "owner" in parts[0]:
            self.owners = np.ascontiguousarray(joined("owner"))
            self.owner_of = np.arange(len(self.length), dtype=np.int32)
        elif owners:
            self.read_owners(files, parts)

    def read_owners(self, files, parts):
        self.owner_of = np.full(len(self.length), -1, np.int32)
        owners = []
        games = known = 0
        for file, part in zip(files, parts):
            found = np.load(os.path.join("owners", os.path.basename(file)))
            self.owner_of[games + found["game"]] = known + np.arange(len(found["game"]))
            owners.append(found["owner"])
            known += len(found["game"])
            games += len(part["length"])
        self.owners = np.ascontiguousarray(np.concatenate(owners))

    def batch(self, count, seed, owned=0.0):
        """
        One position from each of `count` random games, turned and mirrored at random: planes, next move (361 for a pass),
        doubled lead of the side to move (9999 when the game was not counted), whether it won, the doubled komi that it
        gets, final owners times 100 (UNKNOWN where nobody knows), and how many more stones than the other it has played to
        some purpose. `owned`: so many at least have owners.
        """
        planes = np.empty((count, PLANES, 19, 19), np.uint8)
        move = np.empty(count, np.int16)
        lead = np.empty(count, np.int16)
        won = np.empty(count, np.uint8)
        komi = np.empty(count, np.int8)
        owners = np.empty((count, 19, 19), np.int8)
        ahead = np.empty(count, np.int8)
        given = (self.moves, self.start, self.length, self.result)
        lib.batch(
            *map(address, given), ctypes.c_int64(len(self.length)), address(self.first), count, ctypes.c_uint64(seed),
            address(self.owner_of), address(self.owners), int(owned * 1000),
            *map(address, (planes, move, lead, won, komi, owners, ahead)),
        )
        return planes, move, lead, won, komi, owners, ahead


def planes_after(moves, count, size, planes):
    """Writes the planes after the first moves of a game; false when they can't be played."""
    return bool(lib.position(address(moves), int(count), size, address(planes)))
