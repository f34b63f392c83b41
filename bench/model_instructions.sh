#!/usr/bin/env bash
# model_instructions.sh BUILD: instructions per look-up and per create-and-delete of an LSP among 1,000 and among 100,000
# LSPs, and how they grow
set -euo pipefail
bench=${1:-build/release}/rsvp_bench
count() { # BENCHMARK FUNCTION LSPS
    valgrind --tool=callgrind --callgrind-out-file=/dev/null --toggle-collect="$2*" "$bench" \
        --benchmark_filter="^$1/$3\$" --benchmark_min_time=0 2>&1 >/dev/null | awk '/Collected/ {print int($4 / 1000)}'
}
for row in "ModelLookUp MeasuredLookUps" "ModelCreateAndDelete MeasuredLives"; do
    set -- $row
    few=$(count "$1" "$2" 1000)
    many=$(count "$1" "$2" 100000)
    printf '%-22s %8d instructions among 1,000 LSPs, %8d among 100,000: x%s\n' "$1" "$few" "$many" \
        "$(awk "BEGIN {printf \"%.2f\", $many / $few}")"
done
