#!/usr/bin/env bash
# Starts two routers that send each other every kind of message, and leaves the packets in out/run.pcap. Works from a
# bare clone.
set -euo pipefail
cd "$(dirname "$0")"

tools/prepare.sh
cmake --preset release >/dev/null
cmake --build --preset release --target rsvp_lab
mkdir -p out
build/release/rsvp_lab out/run.pcap
