"""
Teaches a finished network to guess the result from what its blocks see: value.py NETWORK.pt OUT.pt [POSITIONS]. The result
of a game between people is too noisy to teach the blocks themselves.
"""

import glob
import multiprocessing
import os

os.environ["OMP_NUM_THREADS"] = "1"

import sys

import numpy as np
import torch
import torch.nn.functional as F

from network import fitting, load
from positions import FILES, HELD_OUT, Games

WORKERS = 2
ROUNDS = 12
BATCH = 512


def look(job):
    file, games, seed, count = job
    torch.set_num_threads(1)
    net, _ = load(file, torch.bfloat16)
    games = Games(games)
    found = []
    for start in range(0, count, 64):
        planes, _, lead, won, komi, _, ahead = games.batch(64, seed * 10**6 + start)
        with torch.no_grad():
            features = net.features(fitting(planes), torch.from_numpy(ahead))
        result = np.stack([lead, won, komi], 1).astype(np.float32)
        found.append(torch.cat([features, torch.from_numpy(result)], 1))
    return torch.cat(found).numpy()


def collect(file, games, count, seed):
    with multiprocessing.Pool(WORKERS) as pool:
        jobs = [(file, games, seed + index, count // WORKERS) for index in range(WORKERS)]
        return torch.from_numpy(np.concatenate(pool.map(look, jobs, 1)))


def loss(rows, guess):
    features, lead, sign, komi = rows[:, :-3], rows[:, -3] / 2, rows[:, -2] * 2 - 1, rows[:, -1] / 2
    result = guess(features)
    expected = features[:, -3] * 20 + result[:, 0] * 10
    spread = F.softplus(result[:, 1] + 1) * 10 + 0.5
    winner = F.softplus(-1.7 * sign * (expected + komi) / spread)
    counted = rows[:, -3] != 9999
    distance = 1.7 * (lead - expected) / spread
    density = F.softplus(distance) + F.softplus(-distance) + torch.log(spread)
    points = torch.where(counted, density, torch.zeros_like(density))
    return winner.mean(), points.mean(), (lead - expected)[counted].abs().median()


def main():
    file, out = sys.argv[1:3]
    count = int(sys.argv[3]) if len(sys.argv) > 3 else 120000
    parts = [collect(file, [name for name in FILES if name not in HELD_OUT][::6], count, 1)]
    own = glob.glob("ends/*[0-9].npz")
    if own:
        parts.append(collect(file, own, count, 20000))
    rows = torch.cat(parts)
    test = collect(file, HELD_OUT, 12288, 10000)

    net, saved = load(file)
    inputs = rows.shape[1] - 3
    # Weights are kept in a byte each, so none may be much larger than the others.
    mean, spread = rows[:, :inputs].mean(0), rows[:, :inputs].std(0) + 0.1
    value, out_layer = torch.nn.Linear(inputs, 64), torch.nn.Linear(64, 2)
    torch.nn.init.zeros_(out_layer.weight)
    torch.nn.init.zeros_(out_layer.bias)

    def guess(features):
        return out_layer(F.relu(value((features - mean) / spread)))

    optimiser = torch.optim.AdamW([*value.parameters(), *out_layer.parameters()], weight_decay=0.05)
    torch.set_num_threads(WORKERS)
    steps = ROUNDS * len(rows) // BATCH
    for index in range(steps):
        for group in optimiser.param_groups:
            group["lr"] = 2e-3 * min(1, index / 100) * (1 - index / steps)
        winner, points, _ = loss(rows[torch.randint(len(rows), (BATCH,))], guess)
        (winner + 0.5 * points).backward()
        optimiser.step()
        optimiser.zero_grad()
    with torch.no_grad():
        print("result %.4f, lead %.3f, points off %.1f" % tuple(float(part) for part in loss(test, guess)))
        # The scaling of the inputs becomes part of the layer.
        saved["net"]["value.weight"] = value.weight / spread
        saved["net"]["value.bias"] = value.bias - (value.weight * (mean / spread)).sum(1)
        saved["net"]["out.weight"] = out_layer.weight.clone()
        saved["net"]["out.bias"] = out_layer.bias.clone()
    torch.save(saved, out)


if __name__ == "__main__":
    main()
