"""
Writes a network as the engine reads it (engine/network/layers.ts): export.py NETWORK.pt NETWORK.gz [SIZE]. Weights are
kept in a byte each. Rounding them shifts all points a little the same way, and hundreds of points that are a little off add
up to a lead that is several points off; so the network learns once more, from itself, to say the same with rounded weights.
"""

import gzip
import struct
import sys

import numpy as np
import torch
import torch.nn.functional as F

from learn import Lessons
from network import PLANES, fitting, load
from positions import FILES, HELD_OUT, Games

STEPS = 200
BATCH = 64


def layers_of(net):
    """All layers in the order of the file. Layers with the same inputs are written as one."""
    yield [net.first]
    for block in net.blocks:
        yield [block.a]
        yield [block.b]
        if block.pool:
            yield [block.pool]
    yield [net.heads]
    yield [net.policy, net.owner]
    yield [net.value]
    yield [net.out]
    yield [net.passing]


def steps_of(layers):
    """Weights as whole steps of a scale for each output."""
    weights = torch.cat([layer.weight.data.flatten(1) for layer in layers])
    scale = weights.abs().amax(1, keepdim=True).clamp(min=1e-9) / 127
    return (weights / scale).round(), scale


def positions(size):
    """Planes of random positions, and how many more stones the side to move has played."""
    if size == 19:
        games = Games([file for file in FILES if file not in HELD_OUT][:2])
        for seed in range(STEPS):
            planes, *_, ahead = games.batch(BATCH, seed)
            yield fitting(planes, torch.float32), torch.from_numpy(ahead)
    else:
        lessons, random = Lessons(size), np.random.default_rng(1)
        for _ in range(STEPS):
            yield lessons.batch(random, BATCH)[0].float(), torch.zeros(BATCH)


def difference(found, wanted):
    moves, lead, spread, owners = found
    right_moves, right_lead, right_spread, right_owners = wanted
    same_moves = F.kl_div(F.log_softmax(moves, 1), F.log_softmax(right_moves, 1), reduction="batchmean", log_target=True)
    owned = (owners - right_owners).sum(1).square().mean() + (owners - right_owners).square().sum(1).mean()
    return same_moves + 0.02 * (owned + (lead - right_lead).square().mean() + (spread - right_spread).square().mean())


def round_weights(layers):
    steps, scale = steps_of(layers)
    for layer, weights in zip(layers, (steps * scale).split([len(layer.weight) for layer in layers])):
        layer.weight.data.copy_(weights.view(layer.weight.shape))


def fitted(file, size):
    """The network with weights that can be rounded: what the rounded ones get wrong moves the exact ones."""
    original, saved = load(file)
    exact, _ = load(file)
    rounded, _ = load(file)
    weights = [part for part in exact.parameters() if part.dim() > 1]
    biases = [part for part in exact.parameters() if part.dim() == 1]
    optimiser = torch.optim.Adam([{"params": weights, "lr": 1e-5}, {"params": biases, "lr": 5e-4}])
    falling = torch.optim.lr_scheduler.LinearLR(optimiser, 1, 0, STEPS)
    for index, (planes, ahead) in enumerate(positions(size)):
        rounded.load_state_dict(exact.state_dict())
        for layers in layers_of(rounded):
            round_weights(layers)
        with torch.no_grad():
            wanted = original(planes, ahead)
        found = rounded(planes, ahead, results_teach=True)
        rounded.zero_grad()
        difference(found, wanted).backward()
        for source, part in zip(exact.parameters(), rounded.parameters()):
            source.grad = part.grad
        optimiser.step()
        falling.step()
        if index % 50 == 49:
            same = (found[0].argmax(1) == wanted[0].argmax(1)).float().mean()
            off = (found[1] - wanted[1]).detach()
            print(f"same move {same:.2f}, lead {off.abs().mean():.2f} points off, {off.mean():.2f} all the same way", flush=True)
    return exact, saved


def main():
    net, saved = fitted(sys.argv[1], int(sys.argv[3]) if len(sys.argv) > 3 else 19)
    content = [struct.pack("<3I", saved["channels"], saved["blocks"], PLANES)]
    for layers in layers_of(net):
        steps, scale = steps_of(layers)
        bias = torch.cat([layer.bias.data for layer in layers])
        weights = steps.numpy().astype(np.int8).tobytes()
        content.append(scale.numpy().astype("<f4").tobytes() + bias.numpy().astype("<f4").tobytes())
        content.append(weights + b"\0" * (-len(weights) % 4))
    packed = gzip.compress(b"".join(content), 9, mtime=0)
    open(sys.argv[2], "wb").write(packed)
    print(len(packed), "bytes")


if __name__ == "__main__":
    main()
