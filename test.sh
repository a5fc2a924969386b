#!/usr/bin/env bash
# Builds everything and runs all tests: ./test.sh [PRESET], "release" or "dev" (with sanitizers).
set -euo pipefail
cd "$(dirname "$0")"
preset=${1:-release}
scripts/build.sh "$preset"
echo "Testing $preset"
export QT_QPA_PLATFORM=offscreen
exec ctest --preset "$preset" -j "$(nproc)"
