"""
Teaches a network what selfplay.py finds meanwhile: learn.py START.pt OUT.pt SIZE MINUTES [RATE]. Games of its own show
clearly who wins, so here the results teach all of it.
"""

import glob
import os

os.environ["OMP_NUM_THREADS"] = "1"

import sys
import time

import numpy as np
import torch
import torch.nn.functional as F

from network import LAST, PLANES, Net
from train import flatten, step

BATCH = 256
# The latest positions, and at least so many of them.
KEPT, FEWEST = 0.5, 300_000
COUNTS = ("moves", "result", "lead", "owners", "same move", "right winner")


def turned(board, symmetry):
    """A board in the last two dimensions, turned and mirrored."""
    if symmetry & 1:
        board = board[..., ::-1]
    if symmetry & 2:
        board = board[..., ::-1, :]
    return board.swapaxes(-1, -2) if symmetry & 4 else board


class Lessons:
    def __init__(self, size):
        self.size = size
        self.row = 5 * size**2 + 6
        self.refresh()

    def refresh(self):
        self.parts = []
        for file in sorted(glob.glob(f"self/{self.size}-*.bin")):
            count = os.path.getsize(file) // self.row
            if count:
                rows = np.memmap(file, np.uint8, "r", shape=(count, self.row))
                self.parts.append(rows)
        self.count = sum(map(len, self.parts))
        share = min(1, max(KEPT, FEWEST / max(1, self.count)))
        self.parts = [rows[int(len(rows) * (1 - share)) :] for rows in self.parts]

    def rows(self, random, count):
        sizes = np.array([len(rows) for rows in self.parts])
        chosen = random.multinomial(count, sizes / sizes.sum())
        return np.concatenate([rows[random.integers(0, len(rows), some)] for rows, some in zip(self.parts, chosen)])

    def batch(self, random, count):
        size, area = self.size, self.size**2
        rows = self.rows(random, count)
        symmetry = random.integers(8)

        def board(values):
            return np.ascontiguousarray(turned(values.reshape(*values.shape[:-1], size, size), symmetry))

        bits = np.unpackbits(rows[:, : 3 * area].reshape(count, area, 3), axis=2, bitorder="little")
        planes = board(bits.transpose(0, 2, 1))
        shares = rows[:, 3 * area : 4 * area + 1].astype(np.float32)
        shares /= shares.sum(1, keepdims=True)
        moves = np.concatenate([board(shares[:, :-1]).reshape(count, area), shares[:, -1:]], 1)
        owners = board(rows[:, 4 * area + 1 : 5 * area + 1].view(np.int8)).reshape(count, area).astype(np.float32)
        lead, komi = np.ascontiguousarray(rows[:, 5 * area + 1 : 5 * area + 5]).view(np.int16).astype(np.float32).T
        stood = rows[:, -1].astype(np.float32) / 250
        return [torch.from_numpy(np.ascontiguousarray(part)) for part in (planes, moves, owners, lead, komi / 2, stood)]


def losses(net, batch):
    planes, shares, owners, lead, komi, stood = batch
    planes = planes.to(torch.bfloat16).contiguous(memory_format=LAST)
    moves, expected, spread, owned = net(planes, results_teach=True)
    policy = -(shares * F.log_softmax(moves, 1)).sum(1).mean() + (shares * torch.log(shares + 1e-9)).sum(1).mean()
    won = torch.sign(lead + komi) / 2 + 0.5
    winner = F.binary_cross_entropy_with_logits(1.7 * (expected + komi) / spread, (won + stood) / 2)
    distance = 1.7 * (lead - expected) / spread
    points = (F.softplus(-distance) + F.softplus(distance) + torch.log(spread)).mean()
    owner = ((owned - owners) ** 2).mean()
    total = policy + 1.5 * winner + 0.1 * points + owner
    same = (moves.argmax(1) == shares.argmax(1)).float().mean()
    right = (((expected + komi) > 0) == (won > 0.5)).float().mean()
    return total, (policy, winner, points, owner, same, right)


def main():
    start, out, size, minutes = sys.argv[1], sys.argv[2], int(sys.argv[3]), float(sys.argv[4])
    rate = float(sys.argv[5]) if len(sys.argv) > 5 else 0.005
    torch.set_num_threads(1)
    saved = torch.load(start)
    master, net = (Net(saved["channels"], saved["blocks"]) for _ in range(2))
    master.load_state_dict(saved["net"])
    weights, _, places = flatten(master, torch.float32)
    quick, slopes, _ = flatten(net.to(torch.bfloat16), torch.bfloat16)
    shared = {name: torch.zeros(len(weights)) for name in ("slopes", "first", "second")}
    shared |= {"weights": weights.clone(), "mean": weights.clone()}
    shared |= {"count": torch.zeros(1, dtype=torch.long), "steps": torch.zeros(1, dtype=torch.long)}
    random = np.random.default_rng(int(time.time()))
    lessons = Lessons(size)
    begun = told = time.time()
    found = []
    while (done := (time.time() - begun) / (minutes * 60)) < 1:
        if lessons.count < 50_000:
            time.sleep(10)
            lessons.refresh()
            continue
        quick.copy_(shared["weights"])
        slopes.zero_()
        loss, parts = losses(net, lessons.batch(random, BATCH))
        loss.backward()
        shared["slopes"].copy_(slopes)
        shared["count"] += 1
        found.append([float(part) for part in parts])
        step(shared, places, rate * min(1, shared["steps"].item() / 200, 3 * (1 - done) + 0.01))
        if time.time() - told > 60:
            told = time.time()
            weights.copy_(shared["mean"])
            seen = saved["seen"] + shared["steps"].item() * BATCH
            torch.save(saved | {"net": master.state_dict(), "seen": seen}, out + ".new")
            os.replace(out + ".new", out)
            values = ", ".join(f"{name} {value:.3f}" for name, value in zip(COUNTS, np.mean(found, 0)))
            print(f"{(told - begun) / 60:.0f} min, {lessons.count} positions, {seen} seen: {values}", flush=True)
            found = []
            lessons.refresh()


if __name__ == "__main__":
    main()
