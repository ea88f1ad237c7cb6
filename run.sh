#!/usr/bin/env bash
# Builds the release version and starts the engine; Ctrl+C stops it. Options follow: ./run.sh ini_base=/tmp/trial/unit1
set -euo pipefail
cd "$(dirname "$0")"
. cmake/install-packages.sh
cmake --preset release > /dev/null
cmake --build --preset release --target Corvex
exec build/release/src/corvex/Corvex run "$@"
