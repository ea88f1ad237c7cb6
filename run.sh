#!/usr/bin/env bash
# Builds the release version and starts the engine.
set -euo pipefail
cd "$(dirname "$0")"
if [ ! -d src/corvex ]; then
    echo "There is no engine to start yet; ./test.sh builds and tests what exists."
    exit 1
fi
