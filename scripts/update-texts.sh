#!/usr/bin/env bash
# Writes the English language file, data/languages/ENGLISH.SIB, from the texts of the code.
set -euo pipefail
cd "$(dirname "$0")/.."
cmake --preset release >/dev/null
cmake --build --preset release --target app_tests
RIVULET_UPDATE_TEXTS=1 build/release/app_tests --gtest_filter='EnglishTexts.*'
