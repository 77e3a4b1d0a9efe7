#!/usr/bin/env bash
# tools/fuzz.sh SECONDS [NAME ...]   runs each fuzz target for so long; ends with 1 when one fell over.
# What a run learns stays in build-fuzz/corpus. An input that breaks a reader is kept in build-fuzz/crashes: mend
# the reader and put the input among the target's seeds.
cd "$(dirname "$0")/.."
. tools/build.sh
seconds=$1
shift
names=("$@")
if [ ${#names[@]} = 0 ]; then
  for file in tests/fuzz/*.cpp; do
    name=$(basename "$file" .cpp)
    [ "$name" = seeds_test ] || names+=("$name")
  done
fi
build build-fuzz "${names[@]/#/fuzz_}"

status=0
mkdir -p build-fuzz/crashes
for name in "${names[@]}"; do
  mkdir -p "build-fuzz/corpus/$name"
  log=build-fuzz/fuzz_$name.log
  if "build-fuzz/fuzz_$name" -max_total_time="$seconds" -rss_limit_mb=2048 -timeout=5 -max_len=65536 \
    -artifact_prefix="build-fuzz/crashes/$name-" "build-fuzz/corpus/$name" "tests/fuzz/seeds/$name" >"$log" 2>&1; then
    echo "$name: $(sed -n 's/^Done //p' "$log")"
  else
    status=1
    echo "$name: FAILED, whole log in $log"
    grep -E 'ERROR|SUMMARY|Test unit written' "$log" || tail -n 5 "$log"
  fi
done
exit $status
