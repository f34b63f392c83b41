#!/usr/bin/env bash
# fuzz.sh [SECONDS] [JOBS]: feeds made-up packets to the codec, from the kept ones on. A packet that finds a fault lies
# in out/fuzz/found/ afterwards: it goes into tests/corpus/found/ under a name that tells the fault, and stays there.
# Without a fault tests/corpus/reached/ becomes the smallest set of packets that reaches as much.
set -euo pipefail
cd "$(dirname "$0")/.."
seconds=${1:-600} jobs=${2:-$(nproc)}

tools/prepare.sh clang
cmake --preset fuzz >/dev/null
cmake --build --preset fuzz
mkdir -p out/fuzz/{found,corpus}
rm -f out/fuzz/found/*
corpora=(out/fuzz/corpus tests/corpus/{messages,found,reached})
build/fuzz/rsvp_fuzz -fork="$jobs" -ignore_crashes=1 -ignore_ooms=1 -ignore_timeouts=1 -timeout=5 -entropic=0 \
    -max_len=4096 -max_total_time="$seconds" -artifact_prefix=out/fuzz/found/ "${corpora[@]}" 2>out/fuzz/log || true
grep 'cov:' out/fuzz/log | tail -1

for packet in out/fuzz/found/*; do
    [ -e "$packet" ] || break
    echo "== $packet"
    build/fuzz/rsvp_fuzz "$packet" 2>&1 | grep -vE '^(INFO|Running|build/)' | head -20
done
[ -z "$(ls out/fuzz/found)" ] || exit 1

rm -rf out/fuzz/reached
mkdir out/fuzz/reached
build/fuzz/rsvp_fuzz -merge=1 -use_counters=0 -max_len=4096 out/fuzz/reached "${corpora[@]}" 2>out/fuzz/merge.log
rm -rf tests/corpus/reached
mv out/fuzz/reached tests/corpus/reached
du -sh --apparent-size tests/corpus
