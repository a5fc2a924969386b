#!/usr/bin/env bash
# Builds the program and starts it; arguments are passed on to it.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
"$here/scripts/build.sh" release CWRV
if [ -z "${DISPLAY:-}${WAYLAND_DISPLAY:-}${QT_QPA_PLATFORM:-}" ]; then
  echo "There is no display: the program runs without showing its window (end it with Ctrl+C)"
  export QT_QPA_PLATFORM=offscreen
fi
echo "Starting Rivulet3"
exec "$here/build/release/CWRV" "$@"
