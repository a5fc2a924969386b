#!/usr/bin/env bash
# scripts/build.sh PRESET [TARGET...]: installs missing system packages and builds.
# run.sh, test.sh and .ci/run stand on it. Quick when nothing changed.
set -euo pipefail
cd "$(dirname "$0")/.."
preset=$1
shift

fail() { echo "error: $*" >&2; exit 1; }

command -v dpkg-query >/dev/null && command -v apt-get >/dev/null ||
  fail "this script installs Debian packages; on another system install the equivalents of scripts/packages.txt and run: cmake --preset $preset && cmake --build --preset $preset"

missing=()
while read -r package; do
  [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null || true)" = installed ] ||
    missing+=("$package")
done < scripts/packages.txt

if [ ${#missing[@]} -gt 0 ]; then
  echo "Installing ${missing[*]}"
  as_root=()
  if [ "$(id -u)" -ne 0 ]; then
    command -v sudo >/dev/null || fail "run as root, or install sudo, to install: ${missing[*]}"
    as_root=(sudo)
  fi
  log=$(mktemp)
  { "${as_root[@]}" apt-get update -qq &&
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq "${missing[@]}"; } \
    >"$log" 2>&1 || { tail -20 "$log" >&2; fail "apt-get could not install: ${missing[*]}"; }
  rm -f "$log"
fi

log=build/$preset.log
mkdir -p build
echo "Building $preset (messages in $log)"
cmake --preset "$preset" >"$log" 2>&1 || { tail -40 "$log" >&2; fail "cmake could not configure the build"; }
targets=()
[ $# -eq 0 ] || targets=(--target "$@")
cmake --build --preset "$preset" "${targets[@]}" >>"$log" 2>&1 || {
  grep -m1 -A30 -E '^FAILED|error:' "$log" >&2 || tail -40 "$log" >&2
  fail "the build failed"
}
