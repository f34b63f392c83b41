#!/usr/bin/env bash
# The tables of handlers (jobs, timers, peers' messages) name them weakly, so that a feature may be missing. Exactly
# those of pending/*.txt may be: a handler that is misspelt or takes other arguments fails the build.
set -euo pipefail
cd "$(dirname "$0")/.."

listed=$(sed -n '/^RSVP_/p' pending/*.txt | sort)
unresolved=$(nm -C "$1" | sed -nE 's/^ +w (RSVP_\w+).*/\1/p' | sort)
if ! diff <(echo "$listed") <(echo "$unresolved"); then
    echo "'>': named in a table and not defined like that; '<': listed in pending/*.txt, but defined or unused"
    exit 1
fi
