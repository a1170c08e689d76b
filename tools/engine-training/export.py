"""Writes a network as the engine reads it (engine/network/layers.ts): export.py NETWORK.pt NETWORK.gz"""

import gzip
import struct
import sys

import numpy as np
import torch

from network import PLANES, load

net, saved = load(sys.argv[1])
content = [struct.pack("<3I", saved["channels"], saved["blocks"], PLANES)]


def write(*layers):
    """One byte for each weight, one scale for each output; layers with the same inputs become one."""
    weights = torch.cat([layer.weight.data.flatten(1) for layer in layers])
    bias = torch.cat([layer.bias.data for layer in layers])
    scale = weights.abs().amax(1).clamp(min=1e-9) / 127
    steps = (weights / scale[:, None]).round().numpy().astype(np.int8).tobytes()
    content.append(scale.numpy().astype("<f4").tobytes() + bias.numpy().astype("<f4").tobytes())
    content.append(steps + b"\0" * (-len(steps) % 4))


write(net.first)
for block in net.blocks:
    write(block.a)
    write(block.b)
    if block.pool:
        write(block.pool)
write(net.heads)
write(net.policy, net.owner)
write(net.value)
write(net.out)
write(net.passing)
packed = gzip.compress(b"".join(content), 9, mtime=0)
open(sys.argv[2], "wb").write(packed)
print(len(packed), "bytes")
