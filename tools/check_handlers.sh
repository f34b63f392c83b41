#!/usr/bin/env bash
# The tables of handlers (jobs, timers, peers' messages) name them weakly, so that a feature may be missing. A handler
# that exists with other arguments than its table gives it would be missing too, without a word: this finds it.
set -euo pipefail
cd "$(dirname "$0")/.."

nm -C "$1" | awk '
    { name = $0; sub(/^[0-9a-f ]*[A-Za-z] /, "", name); plain = name; sub(/\(.*/, "", plain) }
    $1 == "w" && plain ~ /^RSVP_/ { wanted[plain] = name }
    $2 ~ /^[TW]$/                 { found[plain] = name }
    END {
        for (name in wanted)
            if (name in found) { print "table wants " wanted[name] "\n  there is  " found[name]; bad = 1 }
        exit bad
    }'
