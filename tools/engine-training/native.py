"""The parts in C++, see build.sh."""

import ctypes
import os

here = os.path.dirname(os.path.abspath(__file__))


def library(name):
    return ctypes.CDLL(os.path.join(here, "built", f"{name}.so"))


def address(values):
    """Of a tensor or an array; nothing for none."""
    if values is None:
        return None
    return ctypes.c_void_p(values.data_ptr() if hasattr(values, "data_ptr") else values.ctypes.data)
