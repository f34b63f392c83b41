#!/usr/bin/env bash
# Everything that must hold: checks the form, builds with sanitizers and runs all tests. Works from a bare clone.
set -euo pipefail
cd "$(dirname "$0")"

tools/prepare.sh clang-format
tools/check_form.sh
tools/check_layers.sh
cmake --preset san >/dev/null
cmake --build --preset san
ctest --preset san
