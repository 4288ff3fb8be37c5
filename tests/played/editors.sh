#!/usr/bin/env bash
# A maker of mods on the grid: the editors are opened and worked by clicks, and what they save is there.
SIZE=${SIZE:-1280x720}
source "$(dirname "$0")/player.sh"

# A bar takes one press or release a frame, and the next page comes a frame later.
settle() { sleep "${PAUSE:-1.5}"; }
click() { xdotool mousemove "$1" "$2" sleep 0.3 click 1; }
row() { for n; do click 60 $((31 + 19 * n)) && settle; done; }  # of the shared bar, from 1
drag() {
    for step in "mousemove $1 $2" "mousedown 1" "mousemove $3 $4" "mouseup 1"; do xdotool $step && settle; done
}
show() { settle && picture "$1"; }

# expect TEXT COMMAND...: does it, and waits until the log has the text once more
expect() {
    local text=$1 before end=$((SECONDS + 120))
    shift
    before=$(grep -cF -- "$text" "$log" || true)
    "$@"
    until (($(grep -cF -- "$text" "$log") > before)); do
        kill -0 $program 2>/dev/null && ((SECONDS < end)) || fail "no \"$text\" after $*"
        sleep 0.2
    done
    sleep 0.5
}
page() { expect "Editor page: $2" click 60 $((31 + 19 * $1)); }     # ROW TITLE
told() { expect "Editor message: $2" click 60 $((31 + 19 * $1)); }  # ROW TEXT
hub="Main Editor Menu"

printf 'WidescreenUI=0\nUseHDRProcess=1\n' >>"$user/Config.ini"  # the HUD is laid out on 4:3
profile 'Basic Rules="0"' 'Basic Display="0"' 'Shadows="0"' 'GPRIX Opponents="1"' 'GPRIX Formation Lap="0"'
start +skipoptions +quickrace +trace=2
await "Driving begins" 300
await "Editor page: $hub" 60
focus
press Prior
show hub

# The camera editor: a camera is made where one flies, the one that shows is previewed, a sound is looked at.
cameras="- CAMERA EDITOR MAIN MENU -"
page 2 "$cameras"
told 1 "Entered Fly Mode"
page 6 "- CAMERA EDITOR CAMERA CREATION MENU -"
told 2 "Created Static Cam: STATIC001"
page 4 "$cameras"
press KP_Down 1
show cameras
expect "Editor page: - CAMERA EDITOR" drag 430 40 1270 700
show cameras-selected
grep -F "Editor page:" "$log" | tail -n 1 | grep -qF SELECTION && page "$(unselect_row)" "$cameras"
page 12 "Ambient Sound Manager"
page 7 "Sound 1 of"
show ambient
page 10 "Ambient Sound Manager"
page 8 "$cameras"
told 11 "Saved Track Cams"
page 13 "$hub"
grep -q StaticCam=STATIC001 Forgeyard/Locations/Larkfield/Larkfield.cam || fail "the new camera is not saved"

# The HUD editor: the exit box gets another part of the texture.
page 3 "Main HUD Hub"
page 4 tach
show hud
