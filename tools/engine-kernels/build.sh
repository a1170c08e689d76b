#!/bin/sh
# Compiles the parts of the engine that must be quick (AssemblyScript) into engine/network/kernels-code.ts and
# engine/playout-code.ts.
set -e
cd "$(dirname "$0")"
made=$(mktemp -d)
for part in kernels playout; do cp $part.as "$made/$part.ts"; done
asc="npx --yes -p assemblyscript@0.28.20 asc --runtime stub --noAssert -O3 --converge"
(
  cd "$made"
  # The second time with fused multiplication, which not every browser has.
  $asc kernels.ts --initialMemory 1 --enable simd -o simd.wasm
  $asc kernels.ts --initialMemory 1 --enable simd --enable relaxed-simd -o fused.wasm
  $asc playout.ts --initialMemory 12 --memoryBase 900 -o playout.wasm
)
{
  echo "// Made by tools/engine-kernels/build.sh."
  echo "export const SIMD = '$(base64 -w0 "$made/simd.wasm")'"
  echo "export const FUSED = '$(base64 -w0 "$made/fused.wasm")'"
} > ../../engine/network/kernels-code.ts
{
  echo "// Made by tools/engine-kernels/build.sh."
  echo "export const PLAYOUT = '$(base64 -w0 "$made/playout.wasm")'"
} > ../../engine/playout-code.ts
rm -r "$made"
