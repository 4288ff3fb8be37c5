#!/usr/bin/env bash
# A maker of mods on the grid: the editors are opened and worked by clicks, and what they save is there.
SIZE=${SIZE:-1280x720}
source "$(dirname "$0")/player.sh"

# settle: waits until three more frames are drawn, which clouds and flags make differ. A tool bar handles one
# press or release a frame, and shows its next page a frame later.
settle() {
    local seen= now end=$((SECONDS + 15))
    for _ in 0 1 2 3; do
        while now=$(import -window root -crop 640x240+640+0 ppm:- | cksum) && [ "$now" = "$seen" ]; do
            ((SECONDS < end)) || return 0
            sleep 0.2
        done
        seen=$now
    done
}
click() { xdotool mousemove "$1" "$2" sleep 0.3 click 1; }
# ROW...: clicks rows of the shared tool bar, counted from 1.
row() { for n; do click 150 $((31 + 19 * n)) && settle; done; }
show() { settle && picture "$1"; }

# expect TEXT COMMAND...: runs the command, and waits until the log has the text once more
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
page() { expect "Editor page: $2" click 150 $((31 + 19 * $1)); }     # ROW TITLE
told() { expect "Editor message: $2" click 150 $((31 + 19 * $1)); }  # ROW TEXT
toggle() { for n; do expect "Editor bars toggled" click 150 $((31 + 19 * n)); done; }  # ROW...
drag() {
    xdotool mousemove "$1" "$2"
    settle  # a press belongs to the bar until a frame has seen the mouse outside it
    expect "Editor rectangle" xdotool mousedown 1
    expect "Editor page:" xdotool mousemove "$3" "$4" sleep 0.3 mouseup 1
}
hub="Main Editor Menu"

printf 'WidescreenUI=0\nUseHDRProcess=1\n' >>"$user/Config.ini"  # the HUD is laid out on 4:3
profile 'Basic Rules="0"' 'Basic Display="0"' 'Shadows="0"' 'GPRIX Opponents="0"' 'GPRIX Formation Lap="0"' \
    'Exit Menu="0"'
start +skipoptions +quickrace +trace=2
await "Driving begins" 300
await "Editor page: $hub" 60
focus
press Prior
click 130 24  # unfolds the tool bar
show hub

# The camera editor: the trackside camera that shows is selected and previewed, a new one is made in its place,
# and an ambient sound looked at.
cameras="- CAMERA EDITOR MAIN MENU -"
page 2 "$cameras"
show cameras
page 13 "$hub"
press Next
settle
page 2 "$cameras"
page 4 "- CAMERA EDITOR SELECTION MENU -"
row 6
show cameras-selected
page 7 "- CAMERA NUMERIC VALUES -"
show cameras-values
page 16 "- CAMERA EDITOR SELECTION MENU -"
page 3 "$cameras"
told 1 "Entered Fly Mode"
page 6 "- CAMERA EDITOR CAMERA CREATION MENU -"
told 2 "Created Static Cam: STATIC001"
page 4 "$cameras"
show cameras-flying
page 12 "Ambient Sound Manager"
page 7 "Sound 1 of"
show ambient
page 10 "Ambient Sound Manager"
page 8 "$cameras"
told 11 "Saved Track Cams"
page 13 "$hub"
grep -q StaticCam=STATIC001 Forgeyard/Locations/Larkfield/Larkfield.cam || fail "the new camera is not saved"

# The HUD editor: the exit box gets another part of the texture.
press Prior
page 3 "Main HUD Hub"
show hud
page 14 "exit box"
expect "Editor asks" click 150 50
show hud-texture
for corner in "12 34" "112 84"; do expect "Editor point" click $corner; done
settle
page 2 "Main HUD Hub"
told 16 "Saved HUD"
page 17 "$hub"
grep -q 'EXITCONF_TEXXSIZE = 100' Forgeyard/HUD/*.ini || fail "the HUD's file has not got the change"

page 4 "Sound Editor"
show sound
page 21 "$hub"

# The bars that stand beside the menu: force feedback, the picture, the weather.
toggle 5 7
show bars
toggle 5 7 6
show weather
toggle 6

# The path editor: links, corridors, grid and numbers are shown, the waypoints ahead selected and marked.
page 1 "waypoint editor main menu"
show paths
page 5 "Show Hide Menu"
for n in 4 6 13 15; do page $n "Show Hide Menu"; done
show paths-shown
page 17 "waypoint editor main menu"
drag 480 230 1270 500
row 3
show paths-selected
expect "Editor page: save AIW 1st?" press Escape
show paths-question
row 1
await_end 120
paths=Forgeyard/Locations/Larkfield/Larkfield.aiw
marked() { grep -c 'wp_wpse=(1' "$1"; }
(($(marked $paths) != $(marked "$build/content/$paths"))) || fail "the path file has not got the change"

# The next start lays the example again, and must keep the change.
saved=$(cksum <$paths)
"$root/scripts/lay" "$build" .
[ "$(cksum <$paths)" = "$saved" ] || fail "laying the example anew has undone the change"
echo "edited: a track's cameras and paths, and the HUD"
