#!/usr/bin/env bash
# Builds the component and shows the life of an LSP in a network of five routers: its repair over a bypass, a standby that
# takes over, and why it ends. Works from a bare clone. The packets stay in out/run.pcap, the logs in out/run.log.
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
