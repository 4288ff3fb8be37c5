#!/usr/bin/env bash
# A maker of mods on the grid: the editors are opened and worked by clicks, and what they save is there.
SIZE=${SIZE:-1280x720}
source "$(dirname "$0")/player.sh"

# A bar takes one press or release a frame, and the next page comes a frame later.
settle() { sleep "${PAUSE:-1.5}"; }
click() { xdotool mousemove "$1" "$2" sleep 0.3 click 1 && settle; }
row() { for n; do click 60 $((31 + 19 * n)); done; }  # of the shared bar, from 1
drag() {
    for step in "mousemove $1 $2" "mousedown 1" "mousemove $3 $4" "mouseup 1"; do xdotool $step && settle; done
}

profile 'Shadows="0"' 'GPRIX Opponents="1"' 'GPRIX Formation Lap="0"' 'Exit Menu="0"'
start +skipoptions +quickrace
await "Driving begins" 300
focus
press Prior
settle
picture hub

# The path editor: links, corridors, grid and numbers are shown, the waypoints ahead selected and marked.
row 1
picture paths
row 5 4 6 13 15
picture paths-shown
row 17
drag 480 230 1270 500
row 3
picture paths-selected
press Escape
settle
picture paths-question
row 1
await_end 120
paths=Forgeyard/Locations/Larkfield/Larkfield.aiw
marked() { grep -c 'wp_wpse=(1' "$1"; }
(($(marked $paths) != $(marked "$build/content/$paths"))) || fail "the path file has not got the change"

# The next start keeps it.
saved=$(cksum <$paths)
"$root/scripts/lay" "$build" .
[ "$(cksum <$paths)" = "$saved" ] || fail "laying the example anew has undone the change"
echo "edited: a track's paths"
