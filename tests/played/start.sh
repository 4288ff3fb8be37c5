#!/usr/bin/env bash
# Without a display ./play passes its arguments to the program, as for a server; without any it runs a short race.
# What it calls are stand-ins that say their names.
set -euo pipefail
play=$(realpath "$(dirname "$0")/../../play")
rm -rf "$2"
mkdir -p "$2"/{scripts,larger/disk,build/release,tests/played}
cd "$2"
ln -s larger/disk run
cp "$play" .
for program in cmake scripts/setup scripts/lay tests/played/race.sh build/release/kelvane; do
    printf '#!/bin/sh\necho "%s $*"\n' "$program" >$program
    chmod +x $program
done

# expect LINE ARGUMENT...
expect() {
    local last
    last=$(env -u DISPLAY -u WAYLAND_DISPLAY PATH="$PWD:$PATH" ./play "${@:2}" | tail -n 1)
    [ "$last" = "$1" ] || { echo "start.sh: ./play ${*:2} ends with \"$last\"" >&2 && exit 1; }
}
expect "build/release/kelvane +dedicated +nowindow" +dedicated +nowindow
expect "tests/played/race.sh build/release build/release/race"
echo "started: with arguments the program, without them a race"
