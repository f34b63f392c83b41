#!/usr/bin/env bash
# Every source is formatted, and every header compiles alone.
set -euo pipefail
cd "$(dirname "$0")/.."

folders=(include scheduler basic core platform lab tests bench)
find "${folders[@]}" -name '*.h' -o -name '*.cpp' | xargs -P "$(nproc)" -n 50 clang-format --dry-run -Werror
find "${folders[@]}" -name '*.h' |
    xargs -P "$(nproc)" -I{} sh -c 'echo "#include \"{}\"" | g++ -std=c++20 -I. -fsyntax-only -x c++ -'
