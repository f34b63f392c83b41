#!/usr/bin/env bash
# pairs.sh [EACH] [JOBS] [PRESET]: runs each EACH-th pair of failures (tests/random/pairs.h) of all networks, each network
# in a process of its own. What failed lies in out/pairs/NETWORK afterwards; tests/random/pairs_test.cpp tells how to get
# the story of one pair.
set -euo pipefail
cd "$(dirname "$0")/.."
each=${1:-1} jobs=${2:-$(nproc)} preset=${3:-release}

tools/prepare.sh
cmake --preset "$preset" >/dev/null
cmake --build --preset "$preset" --target rsvp_tests_random -j "$jobs"
rm -rf out/pairs
mkdir -p out/pairs
seq 0 35 | xargs -P "$jobs" -I{} sh -c \
    "RSVP_NETWORK={} RSVP_EACH=$each build/$preset/rsvp_tests_random --gtest_filter='EveryPair*' >out/pairs/{} 2>&1 || true"

grep -h ' pairs, ' out/pairs/* | sort -n
[ "$(grep -lE ' pairs, 0 bad$' out/pairs/* | wc -l)" -eq 36 ]
