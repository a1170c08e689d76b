#!/bin/sh
# Compiles the arithmetic of the engine (AssemblyScript), once plain and once with fused multiplication, into
# engine/network/kernels-code.ts.
set -e
cd "$(dirname "$0")"
made=$(mktemp -d)
cp kernels.as "$made/kernels.ts"
asc="npx --yes -p assemblyscript@0.28.20 asc kernels.ts --runtime stub --noAssert -O3 --converge --initialMemory 1 --enable simd"
(cd "$made" && $asc -o plain.wasm && $asc --enable relaxed-simd -o fused.wasm)
{
  echo "// Made by tools/engine-kernels/build.sh."
  echo "export const PLAIN = '$(base64 -w0 "$made/plain.wasm")'"
  echo "export const FUSED = '$(base64 -w0 "$made/fused.wasm")'"
} > ../../engine/network/kernels-code.ts
rm -r "$made"
