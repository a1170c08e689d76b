"""
Teaches a finished network when to pass: passing.py NETWORK.gz OUT.gz. Records of people end before their passes, so while it
learns moves it never sees one. Only the very last layer of the file changes: all else that the network says stays as it is.
"""

import ctypes
import gzip
import os

os.environ["OMP_NUM_THREADS"] = "1"

import struct
import sys

import numpy as np
import torch
import torch.multiprocessing as multiprocessing
import torch.nn.functional as F

from export import layers_of
from native import address, library
from network import PLANES, Net, fitting, pool
from positions import FILES, HELD_OUT, Games, planes_after

PASS = 361
UNCLEAR = 2
WORKERS = 3
POSITIONS = 60000
PLAYOUTS = 48
STEPS = 5000

ends = library("games")
ends.open_games.restype = ctypes.c_void_p


def unpack(content):
    """The network in a packed file."""
    channels, blocks, planes = struct.unpack_from("<3I", content)
    net = Net(channels, blocks)
    at = 12
    for layers in layers_of(net):
        outputs = sum(len(layer.weight) for layer in layers)
        inputs = planes * 25 if layers[0] is net.first else layers[0].weight[0].numel()
        scale, bias = np.frombuffer(content, "<f4", 2 * outputs, at).reshape(2, outputs)
        steps = np.frombuffer(content, np.int8, outputs * inputs, at + 8 * outputs).reshape(outputs, inputs)
        weights = torch.from_numpy(steps * scale[:, None])
        at += 8 * outputs + -(-outputs * inputs // 4) * 4
        if layers[0] is net.first:
            weights = F.pad(weights.view(channels, planes, 5, 5), (0, 0, 0, 0, 0, PLANES - planes))
        first = 0
        for layer in layers:
            end = first + len(layer.weight)
            layer.weight.data.copy_(weights[first:end].reshape(layer.weight.shape))
            layer.bias.data.copy_(torch.from_numpy(bias[first:end].copy()))
            first = end
    return net


class Ends:
    """Positions at the end of counted games, on which one passes, and some before, on which one plays."""

    def __init__(self, files, seed):
        self.games = Games(files, owners=True)
        self.finished = np.flatnonzero((self.games.result[:, 1] != 0) & (self.games.owner_of >= 0))
        self.random = np.random.default_rng(seed)
        self.table = ctypes.c_void_p(ends.open_games(1))

    def next(self, planes):
        """Writes the planes of one, and tells whether one passes there."""
        while True:
            game = self.random.choice(self.finished)
            start, length = self.games.start[game], int(self.games.length[game])
            line = self.games.moves[start : start + length].astype(np.uint16)
            kind = self.random.random()
            if kind < 0.5:
                line = line[: -self.random.integers(1, 10 if kind < 0.2 else 80 if kind < 0.35 else length)]
                # Nobody passes because the other one has wasted a move.
                if kind > 0.4:
                    line = np.append(line, np.uint16(PASS if kind < 0.45 else self.wasted(line)))
            elif kind < 0.65:
                line = np.append(line, np.uint16(PASS))
            elif kind < 0.8:
                line = self.played_on(line)
            if line is not None and planes_after(np.ascontiguousarray(line), len(line), 19, planes):
                return kind >= 0.5

    def played_on(self, line):
        """One side plays on where nothing is left, and the other passes. Nothing when that changes who holds what."""
        before = self.settle(line)
        wasted = []
        for _ in range(self.random.integers(1, 4)):
            wasted.append(self.wasted(line))
            line = np.append(line, np.array([wasted[-1], PASS], np.uint16))
        if PASS in wasted:
            return None
        after = self.settle(line)
        after[wasted] = before[wasted]
        # Either side may be the one that has to see that it can pass.
        return None if (before != after)[before != UNCLEAR].any() else line[: len(line) - self.random.integers(2)]

    def wasted(self, line):
        """Any move that can be played."""
        sensible = np.zeros(361, np.uint8)
        self.show(line)
        ends.sensible(self.table, 1, address(sensible))
        points = np.flatnonzero(sensible)
        return int(self.random.choice(points)) if len(points) else PASS

    def show(self, line):
        ends.restart(self.table, 0)
        for move in line:
            ends.put(self.table, 0, int(move))

    def settle(self, line):
        owners = np.zeros(361, np.int8)
        self.show(line)
        ends.settle(self.table, 0, PLAYOUTS, ctypes.c_uint64(int(self.random.integers(1, 2**60))), address(owners))
        return owners


def look(job):
    """What the network sees of the whole board, how much the points call for a move, and whether one passes."""
    content, files, count, seed = job
    torch.set_num_threads(1)
    net = unpack(content).to(torch.bfloat16)
    source = Ends(files, seed)
    planes = np.zeros((64, PLANES, 19, 19), np.uint8)
    found = []
    for _ in range(0, count, 64):
        passes = torch.tensor([source.next(planes[index]) for index in range(64)])
        with torch.no_grad():
            image = net.image(fitting(planes))
            calls = net.policy(F.relu(net.heads(image))).float().flatten(1).logsumexp(1)
            found.append(torch.cat([pool(image) * 0.1, calls[:, None], passes[:, None]], 1))
    return torch.cat(found).numpy()


def collect(content, files, count, seed):
    with multiprocessing.Pool(WORKERS) as workers:
        jobs = [(content, files, count // WORKERS, seed + index) for index in range(WORKERS)]
        return torch.from_numpy(np.concatenate(workers.map(look, jobs, 1)))


def main():
    source, out = sys.argv[1:3]
    content = gzip.open(source).read()
    rows = collect(content, [file for file in FILES if file not in HELD_OUT], POSITIONS, 1)
    test = collect(content, HELD_OUT, POSITIONS // 8, 1000)
    seen = rows.shape[1] - 2
    # The second third tells the size of the board, and these boards are all of one size.
    known = torch.arange(seen) // (seen // 3) != 1
    mean, spread = rows[:, :seen].mean(0), rows[:, :seen].std(0) + 0.05
    weights, bias = torch.zeros(seen, requires_grad=True), torch.zeros(1, requires_grad=True)
    optimiser = torch.optim.AdamW([weights, bias], weight_decay=0.02)

    def loss(rows, weights, bias):
        chance = rows[:, :seen] @ weights + bias - rows[:, -2]
        return F.binary_cross_entropy_with_logits(chance, rows[:, -1]), ((chance > 0) == rows[:, -1]).float().mean()

    def rounded():
        """Weights in whole steps of a scale, and what is added; they learn as if they were exact."""
        exact = weights * known / spread
        scale = exact.detach().abs().max().clamp(min=1e-9) / 127
        steps = (exact.detach() / scale).round()
        used = exact + (steps * scale - exact).detach()
        return used, bias - used @ mean + rows[:, -2].mean(), steps, scale

    for index in range(STEPS):
        for group in optimiser.param_groups:
            group["lr"] = 1e-2 * (1 - index / STEPS)
        optimiser.zero_grad()
        loss(rows[torch.randint(len(rows), (512,))], *rounded()[:2])[0].backward()
        optimiser.step()
    with torch.no_grad():
        used, offset, steps, scale = rounded()
        print("loss %.3f, right in %.3f" % loss(test, used, offset))
    layer = struct.pack("<2f", scale, offset) + steps.numpy().astype(np.int8).tobytes()
    layer += b"\0" * (-len(layer) % 4)
    with open(out, "wb") as file:
        file.write(gzip.compress(content[: -len(layer)] + layer, 9, mtime=0))


if __name__ == "__main__":
    main()
