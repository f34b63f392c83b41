#!/usr/bin/env bash
# Plays a small network of routers and leaves what crossed its links in out/run.pcap. Works from a bare clone.
set -euo pipefail
cd "$(dirname "$0")"

tools/prepare.sh
cmake --preset release >/dev/null
cmake --build --preset release --target rsvp_lab
mkdir -p out
build/release/rsvp_lab out/run.pcap
