"""
Trains the network of 19 lines in several processes of one thread each. They share the weights and add up their gradients,
without waiting for each other: train.py OUT.pt MINUTES [--resume OTHER.pt]
"""

import argparse
import glob
import os

os.environ["OMP_NUM_THREADS"] = "1"

import time

import numpy as np
import torch
import torch.multiprocessing as multiprocessing
import torch.nn.functional as F

from network import LAST, Net
from positions import FILES, HELD_OUT, UNKNOWN, Games

COUNTS = ("moves", "result", "lead", "owners", "same move", "right winner")


def arguments():
    parser = argparse.ArgumentParser()
    parser.add_argument("out")
    parser.add_argument("minutes", type=float)
    parser.add_argument("--resume")
    parser.add_argument("--channels", type=int, default=48)
    parser.add_argument("--blocks", type=int, default=6)
    parser.add_argument("--workers", type=int, default=2)
    parser.add_argument("--batch", type=int, default=64)
    parser.add_argument("--parts", type=int, default=4, help="batches for each step")
    parser.add_argument("--rate", type=float, default=0.005, help="0.02 for a new network")
    parser.add_argument("--decay", type=float, default=0.8, help="the rate falls to zero in this last part of the time")
    return parser.parse_args()


def losses(net, batch, is_own=False):
    planes, move, lead, won, komi, owners, ahead = (torch.from_numpy(part) for part in batch)
    move = move.long()
    planes = planes.to(torch.bfloat16).contiguous(memory_format=LAST)
    moves, expected, spread, owned = net(planes, ahead, results_teach=is_own)

    policy = F.cross_entropy(moves, move)
    sign = won.float() * 2 - 1
    margin = (expected + komi.float() / 2) / spread
    winner = F.softplus(-1.7 * sign * margin).mean()
    distance = 1.7 * (lead.float() / 2 - expected) / spread
    density = F.softplus(-distance) + F.softplus(distance) + torch.log(spread)
    points = torch.where(lead != 9999, density, torch.zeros_like(spread)).mean()

    owners = owners.flatten(1).float()
    error = (owned - owners / 100) * (owners < UNKNOWN - 1)
    # All points a little wrong the same way: a small matter for each, a large one for the score.
    tilt = (error.mean(1) ** 2).mean()
    owner = (error**2).mean()

    total = policy * (not is_own) + winner + (0.5 if is_own else 0.2) * points + 1.5 * owner + 6 * tilt
    same = (moves.argmax(1) == move).float().mean()
    return total, (policy, winner, points, owner, same, (margin * sign > 0).float().mean())


def flatten(net, dtype):
    """Puts all weights side by side into one vector, and their gradients into another."""
    count = sum(part.numel() for part in net.parameters())
    weights = torch.zeros(count, dtype=dtype)
    slopes = torch.zeros(count, dtype=dtype)
    places = []
    at = 0
    for name, part in net.named_parameters():
        end = at + part.numel()
        weights[at:end] = part.data.flatten()
        part.data = weights[at:end].view(part.shape)
        part.grad = slopes[at:end].view(part.shape)
        places.append((name, at, end, part.shape))
        at = end
    return weights, slopes, places


def orthogonal(matrix):
    """The nearest matrix with singular values near one (five steps of Newton and Schulz)."""
    matrix = matrix.bfloat16()
    matrix = matrix / (matrix.float().norm() + 1e-7)
    is_tall = matrix.shape[0] > matrix.shape[1]
    if is_tall:
        matrix = matrix.T
    for _ in range(5):
        square = matrix @ matrix.T
        matrix = 3.4445 * matrix + (-4.775 * square + 2.0315 * square @ square) @ matrix
    return (matrix.T if is_tall else matrix).float()


def step(shared, places, rate):
    """Matrices learn by orthogonalised momentum, the rest by Adam."""
    slopes = shared["slopes"] / shared["count"].item()
    weights, first, second = shared["weights"], shared["first"], shared["second"]
    time_step = shared["steps"].item() + 1
    for name, at, end, shape in places:
        slope, momentum, weight = slopes[at:end], first[at:end], weights[at:end]
        if len(shape) > 1 and shape[0] >= 32 and not name.startswith("value"):
            momentum.mul_(0.95).add_(slope, alpha=0.05)
            change = orthogonal((slope * 0.05 + momentum * 0.95).view(shape[0], -1))
            weight.mul_(1 - 0.1 * rate).sub_(change.flatten(), alpha=rate)
        else:
            square = second[at:end]
            momentum.mul_(0.9).add_(slope, alpha=0.1)
            square.mul_(0.98).addcmul_(slope, slope, value=0.02)
            calm = 0.3 if name.startswith(("out", "value", "passing", "owner", "policy")) else 1
            size = (square / (1 - 0.98**time_step)).sqrt() + 1e-8
            weight.sub_(momentum / (1 - 0.9**time_step) / size * (0.1 * rate * calm))
    shared["mean"].lerp_(weights, max(0.004, 1 / (time_step / 2 + 1)))
    shared["slopes"].zero_()
    shared["count"].zero_()
    shared["steps"] += 1


class Lessons:
    """Games of people; every eighth batch is the engine's own games, which only teach how positions end."""

    def __init__(self, batch):
        self.batch = batch
        self.people = Games([file for file in FILES if file not in HELD_OUT], owners=True)
        self.ends = None

    def refresh(self):
        """Takes in what other processes have played meanwhile."""
        files = sorted(glob.glob("ends/*[0-9].npz"))
        self.ends = Games(files) if files else None

    def next(self, number, seed):
        if number % 8 == 1 and self.ends:
            return self.ends.batch(self.batch, seed), True
        return self.people.batch(self.batch, seed, owned=0.35), False


def work(options, rank, shared, lock, start):
    parent = os.getppid()
    torch.set_num_threads(1)
    net = Net(options.channels, options.blocks).to(torch.bfloat16)
    weights, slopes, places = flatten(net, torch.bfloat16)
    lessons = Lessons(options.batch)
    # Every run sees other positions, or it would learn the first ones by heart.
    seed = int(start) % 10**6 * 10**9 + rank * 10**7
    number = 0
    while os.getppid() == parent:
        done = (time.time() - start) / (options.minutes * 60)
        if done >= 1:
            break
        if number % 400 == 0:
            lessons.refresh()
        number += 1
        weights.copy_(shared["weights"])
        slopes.zero_()
        batch, is_own = lessons.next(number, seed + number)
        loss, parts = losses(net, batch, is_own)
        loss.backward()
        with lock:
            shared["slopes"].add_(slopes)
            shared["count"] += 1
            shared["seen"] += len(batch[0])
            if shared["count"] >= options.parts:
                warm = min(1, (shared["steps"].item() + 1) / 50)
                step(shared, places, options.rate * warm * min(1, (1 - done) / options.decay + 0.005))


def main():
    options = arguments()
    torch.set_num_threads(1)
    saved = torch.load(options.resume) if options.resume else None
    if saved:
        options.channels, options.blocks = saved["channels"], saved["blocks"]
    net = Net(options.channels, options.blocks)
    if saved:
        net.load_state_dict(saved["net"])
    seen = saved["seen"] if saved else 0
    weights, _, _ = flatten(net, torch.float32)
    shared = {
        name: torch.zeros(len(weights)).share_memory_() for name in ("weights", "slopes", "first", "second", "mean")
    }
    shared["weights"].copy_(weights)
    shared["mean"].copy_(weights)
    for name in ("count", "steps", "seen"):
        shared[name] = torch.zeros(1, dtype=torch.long).share_memory_()
    lock = multiprocessing.Lock()
    start = time.time()
    workers = [
        multiprocessing.Process(target=work, args=(options, rank, shared, lock, start)) for rank in range(options.workers)
    ]
    for worker in workers:
        worker.start()

    held_out = Games(HELD_OUT, owners=True)
    test = [held_out.batch(128, seed) for seed in range(16)]
    rounded = Net(options.channels, options.blocks).to(torch.bfloat16)
    is_running = True
    while is_running:
        for worker in workers:
            worker.join(60 / options.workers)
        is_running = any(worker.is_alive() for worker in workers)
        with lock:
            weights.copy_(shared["mean"])
            now = seen + shared["seen"].item()
        rounded.load_state_dict(net.state_dict())
        with torch.no_grad():
            found = np.mean([[float(part) for part in losses(rounded, batch)[1]] for batch in test], 0)
        told = ", ".join(f"{name} {value:.3f}" for name, value in zip(COUNTS, found))
        print(f"{(time.time() - start) / 60:.0f} min, {now} positions: {told}", flush=True)
        content = {"net": net.state_dict(), "seen": now, "channels": options.channels, "blocks": options.blocks}
        torch.save(content, options.out)


if __name__ == "__main__":
    main()
