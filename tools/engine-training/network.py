"""The network: residual and without any normalisation, so that it trains cheaply and runs as plain convolutions."""

import torch
import torch.nn as nn
import torch.nn.functional as F

from native import address, library

PLANES = 24
LAST = torch.channels_last
ops = library("pooling")


class FastPool(torch.autograd.Function):
    """Mean and maximum of each channel, which torch does slowly for bfloat16."""

    @staticmethod
    def forward(ctx, image):
        image = image.contiguous(memory_format=LAST)
        count, channels, height, width = image.shape
        mean = torch.empty(count, channels)
        most = torch.empty(count, channels)
        where = torch.empty(count, channels, dtype=torch.int32)
        ops.pool(address(image), count, height * width, channels, address(mean), address(most), address(where))
        ctx.where = where
        ctx.size = image.shape
        return mean, most

    @staticmethod
    def backward(ctx, mean, most):
        count, channels, height, width = ctx.size
        slope = torch.empty(ctx.size, dtype=torch.bfloat16, memory_format=LAST)
        mean = mean.contiguous()
        most = most.contiguous()
        ops.pool_back(address(mean), address(most), address(ctx.where), count, height * width, channels, address(slope))
        return slope


class FastAdd(torch.autograd.Function):
    """Adds one value for each channel to all points."""

    @staticmethod
    def forward(ctx, image, values):
        image = image.contiguous(memory_format=LAST)
        values = values.contiguous()
        count, channels, height, width = image.shape
        result = torch.empty_like(image)
        ops.add(address(image), address(values), count, height * width, channels, address(result))
        return result

    @staticmethod
    def backward(ctx, slope):
        slope = slope.contiguous(memory_format=LAST)
        count, channels, height, width = slope.shape
        values = torch.empty(count, channels)
        ops.sum(address(slope), count, height * width, channels, address(values))
        return slope, values


def pool(image):
    """Mean, mean once more in proportion to the size of the board, and maximum of each channel."""
    if image.dtype == torch.bfloat16:
        mean, most = FastPool.apply(image)
    else:
        mean, most = image.mean((2, 3)), image.amax((2, 3))
    return torch.cat([mean, mean * ((image.shape[-1] - 14) / 10), most], 1)


def exactly(layer, values):
    return F.linear(values, layer.weight.float(), layer.bias.float())


class Block(nn.Module):
    def __init__(self, channels, pools):
        super().__init__()
        self.a = nn.Conv2d(channels, channels, 3, padding=1)
        self.b = nn.Conv2d(channels, channels, 3, padding=1)
        self.pool = nn.Linear(3 * channels, channels) if pools else None
        nn.init.kaiming_normal_(self.a.weight)
        nn.init.zeros_(self.a.bias)
        # A new block changes nothing.
        for layer in (self.b, self.pool):
            if layer:
                nn.init.zeros_(layer.weight)
                nn.init.zeros_(layer.bias)

    def forward(self, image):
        inner = self.a(F.relu(image))
        if self.pool:
            values = exactly(self.pool, pool(F.relu(inner)))
            inner = FastAdd.apply(inner, values) if inner.dtype == torch.bfloat16 else inner + values[:, :, None, None]
        return image + self.b(F.relu_(inner))


class Net(nn.Module):
    def __init__(self, channels, blocks):
        super().__init__()
        self.first = nn.Conv2d(PLANES, channels, 5, padding=2)
        nn.init.kaiming_normal_(self.first.weight)
        self.blocks = nn.ModuleList(Block(channels, index % 3 == 1) for index in range(blocks))
        self.heads = nn.Conv2d(channels, 32, 1)
        self.policy = nn.Conv2d(32, 1, 1)
        self.owner = nn.Conv2d(32, 1, 1)
        self.passing = nn.Linear(3 * channels, 1)
        self.value = nn.Linear(3 * channels + 3, 64)
        self.out = nn.Linear(64, 2)
        for layer in (self.policy, self.owner, self.out, self.passing):
            nn.init.zeros_(layer.weight)
            nn.init.zeros_(layer.bias)

    def image(self, planes):
        image = self.first(planes)
        for block in self.blocks:
            image = block(image)
        return F.relu_(image)

    @staticmethod
    def known(summary, owners, ahead):
        """
        What the result of a game is guessed from. `ahead`: how many more stones the side to move has played to some purpose.
        """
        owned = owners.sum(1, keepdim=True) / 20
        certain = owners.abs().mean(1, keepdim=True)
        return torch.cat([summary, owned, certain, ahead.float()[:, None] / 4], 1)

    def features(self, planes, ahead):
        image = self.image(planes)
        owners = torch.tanh(self.owner(F.relu(self.heads(image))).float().flatten(1))
        return self.known(pool(image) * 0.1, owners, ahead)

    def forward(self, planes, ahead=None, results_teach=False):
        """
        Logits of the moves (the last is a pass), lead and its spread for the side to move, owners from -1 to 1. The results
        of games between people are too noisy to teach the blocks, which then learn from moves and owners alone.
        """
        if ahead is None:
            ahead = torch.zeros(len(planes))
        image = self.image(planes)
        said = F.relu_(self.heads(image))
        owners = torch.tanh(self.owner(said).float().flatten(1))
        summary = pool(image) * 0.1
        moves = torch.cat([self.policy(said).float().flatten(1), exactly(self.passing, summary)], 1)
        known = self.known(summary, owners, ahead)
        result = exactly(self.out, F.relu(exactly(self.value, known if results_teach else known.detach())))
        lead = owners.sum(1).detach() + result[:, 0] * 10
        return moves, lead, F.softplus(result[:, 1] + 1) * 10 + 0.5, owners


def load(file, dtype=torch.float32):
    """A network from its file, and the file's content."""
    saved = torch.load(file)
    net = Net(saved["channels"], saved["blocks"])
    net.load_state_dict(saved["net"])
    return net.to(dtype).eval(), saved


def fitting(planes, dtype=torch.bfloat16):
    """Planes as the network wants them."""
    return torch.from_numpy(planes).to(dtype).contiguous(memory_format=LAST)
