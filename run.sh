#!/usr/bin/env bash
# Builds the program and starts it; arguments are passed on to it.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
"$here/scripts/build.sh" release CWRV
if [ -z "${DISPLAY:-}${WAYLAND_DISPLAY:-}${QT_QPA_PLATFORM:-}" ]; then
  echo "error: there is no display to show the window on; set DISPLAY, or QT_QPA_PLATFORM=offscreen for a start without one" >&2
  exit 1
fi
echo "Starting Rivulet3"
exec "$here/build/release/CWRV" "$@"
