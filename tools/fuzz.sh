#!/usr/bin/env bash
# fuzz.sh codec|router [SECONDS] [JOBS]: feeds made-up packets to the codec, or made-up scripts to a whole router, from
# the kept ones on. An input that finds a fault lies in out/fuzz/TARGET/found/ afterwards. Under a name that tells the
# fault it goes into tests/corpus/found/ (a packet) or tests/corpus/scripts/, and stays there. Without a fault of the
# codec, tests/corpus/reached/ becomes the smallest set of packets that reaches as much.
set -euo pipefail
cd "$(dirname "$0")/.."
target=${1:?codec or router} seconds=${2:-600} jobs=${3:-$(nproc)}
fuzzer=build/fuzz/rsvp_fuzz_$target out=out/fuzz/$target

tools/prepare.sh clang
cmake --preset fuzz >/dev/null
cmake --build --preset fuzz
mkdir -p "$out"/{found,corpus}
rm -f "$out"/found/*
if [ "$target" = codec ]; then
    corpora=("$out/corpus" tests/corpus/{messages,found,reached})
else
    RSVP_FUZZ_SEEDS=$out/corpus "$fuzzer"
    corpora=("$out/corpus" tests/corpus/scripts)
fi
rm -rf "$out"/{played,log} && mkdir "$out"/{played,log}

# Until the time is over, also after a finding. What one process learns, the others read from the corpus.
hunt() {
    while [ "$SECONDS" -lt "$seconds" ]; do
        RSVP_FUZZ_PLAYED=$out/played ASAN_OPTIONS=malloc_context_size=0:quarantine_size_mb=32:detect_leaks=0 \
            nice "$fuzzer" -max_total_time=$((seconds - SECONDS)) -timeout=60 -detect_leaks=0 -entropic=0 \
            -max_len=8192 -print_final_stats=1 -artifact_prefix="$out/found/" "${corpora[@]}" 2>>"$out/log/$1" || true
    done
}
SECONDS=0
for ((job = 0; job < jobs; job++)); do hunt "$job" & done
wait
cat "$out"/log/* | awk '/^stat::number_of_executed_units/ {sum += $2} /cov:/ {last = $0} END {print sum " inputs; " last}'

# Of a router the last input is not enough: all that it was played before belongs to it.
if [ "$target" = router ]; then
    rm -f "$out"/found/*
    for script in "$out"/played/*; do
        [ -e "$script" ] && ! "$fuzzer" "$script" >/dev/null 2>&1 || continue
        RSVP_FUZZ_SHRINK=$script "$fuzzer"
        mv "$script" "$out/found/"
    done
fi

for input in "$out"/found/*; do
    [ -e "$input" ] || break
    echo "== $input"
    "$fuzzer" "$input" 2>&1 | grep -vE '^(INFO|Running|build/)' | head -20 || true
done
[ -z "$(ls "$out/found")" ] || exit 1
[ "$target" = codec ] || exit 0

rm -rf "$out/reached"
mkdir "$out/reached"
"$fuzzer" -merge=1 -use_counters=0 -max_len=4096 "$out/reached" "${corpora[@]}" 2>"$out/merge.log"
rm -rf tests/corpus/reached
mv "$out/reached" tests/corpus/reached
du -sh --apparent-size tests/corpus
