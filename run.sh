#!/usr/bin/env bash
# Starts two routers that send each other every kind of message. Works from a bare clone. The packets stay in
# out/run.pcap, all that the routers print of them in out/run.log.
set -euo pipefail
cd "$(dirname "$0")"

tools/prepare.sh
[ -d build/release ] || echo "Building; this takes a few minutes the first time."
cmake --preset release >/dev/null
quiet=()
[ -t 1 ] || quiet=(-- --quiet) # no list of files where there is no terminal to show progress on
cmake --build --preset release --target rsvp_lab "${quiet[@]}"
mkdir -p out
build/release/rsvp_lab build/release/librsvp.so out
