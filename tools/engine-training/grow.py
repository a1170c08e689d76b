"""Puts a trained network into a larger one that says the same at first: grow.py OLD.pt NEW.pt CHANNELS BLOCKS"""

import sys

import torch

from network import Net, load

old, saved = load(sys.argv[1])
known, channels, blocks = saved["channels"], int(sys.argv[3]), int(sys.argv[4])
new = Net(channels, blocks).state_dict()
# The summary of the board has three numbers for each channel.
summary = torch.cat([part * channels + torch.arange(known) for part in range(3)])

for name, before in old.state_dict().items():
    after = new[name]
    if after.shape == before.shape:
        after.copy_(before)
    elif name == "heads.weight":
        after.zero_()
        after[:, :known] = before
    elif name.startswith(("passing", "value")):
        rest = 3 * channels + torch.arange(before.shape[1] - 3 * known)
        after.zero_()
        after[:, torch.cat([summary, rest])] = before
    elif name.endswith("pool.weight"):
        after.zero_()
        after[:known, summary] = before
    elif name.startswith("first") or name.endswith("bias"):
        after[:known] = before
    else:
        # Channels that were there before do not hear the new ones yet.
        after[:known, known:] = 0
        after[:known, :known] = before
torch.save({"net": new, "seen": 0, "channels": channels, "blocks": blocks}, sys.argv[2])
