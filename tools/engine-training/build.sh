#!/bin/sh
# Compiles the parts in C++; Python calls them.
set -e
cd "$(dirname "$0")"
mkdir -p built
for part in positions owners games search pooling; do
  g++ -O3 -march=native -ffast-math -shared -fPIC -o built/$part.so $part.cpp
done
