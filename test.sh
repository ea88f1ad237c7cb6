#!/usr/bin/env bash
# Builds everything and runs all tests: ./test.sh [dev|release|asan|tsan]. Without a name it takes the quickest build.
set -euo pipefail
cd "$(dirname "$0")"
if LC_ALL=C grep -q '[^ -~]' <<<"$(pwd -P)"; then
    echo "The tests need a folder without accents or other special letters in its path. This one is $(pwd -P)." >&2
    exit 1
fi
preset=${1:-test}
. cmake/install-packages.sh
install_packages cmake/packages-build.txt cmake/packages-test.txt
cmake --preset "$preset"
start=$SECONDS
cmake --build --preset "$preset"
echo "Built in $((SECONDS - start)) s."
ctest --preset "$preset"
