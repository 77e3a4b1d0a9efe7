#!/usr/bin/env bash
# tools/precompile.sh COMPILER ... -o FILE ...   compiles headers, and keeps the sum of what they hold in FILE.sum:
# the compiler cache knows them by it in every checkout.
set -euo pipefail
for ((i = 1; i < $#; ++i)); do
  [ "${!i}" != -o ] || { i=$((i + 1)) made=${!i}; }
done
"$@"
"$@" -E -P -o - | md5sum >"$made.sum"
