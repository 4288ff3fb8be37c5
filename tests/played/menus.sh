#!/usr/bin/env bash
# A newcomer's first evening, by clicks and keys alone: a profile is made, a race of one lap is set up and
# driven by the AI; then the replay is watched, and the program is left.
SIZE=640x360
source "$(dirname "$0")/player.sh"

# spot PAGE WIDGET: where the widget of that caption, or of that type, stands on the screen, which is half as wide
# and high as the script has it. PAGE may be the layer whose tabs the page shows. A spin box is taken at its left
# arrow, a list at its first row.
spot() {
    awk -v page="NAME=\"$1\"" -v widget="=\"$2\"" '
        index($0, page) { shown = 1 }
        /GIZMO=/ { list = /Selbox/; values = 0 }
        /POS-W-H=/ { split($0, place, /[(,)]/) }
        /ATTRIBUTESET="Spin_/ { split($0, set, /[x"]/); values = set[3] }
        shown && /GIZMO=|CAPTION1=/ && index($0, widget) { found = 1 }
        found && /}/ { exit }
        END {
            if (!found) exit 1
            x = place[2] + (values ? place[4] - values + 11 : place[4] / 2)
            y = place[3] + (list ? 16 : place[5] / 2)
            print int(x / 2), int(y / 2)
        }' Forgeyard/Options/UIDATA/ui.osc || fail "the page $1 has no \"$2\""
}
point() {
    local place
    place=$(spot "$1" "$2")
    xdotool mousemove $place sleep 0.5  # unquoted, as the place is two numbers
}
click() { point "$1" "$2" && xdotool click 1 sleep 1; }
count() { grep -cF -- "$1" "$log" || true; }

# leading_to TEXT SECONDS COMMAND...: runs the command, and waits until the log has the text once more
leading_to() {
    local text=$1 end=$((SECONDS + $2)) before
    before=$(count "$text")
    "${@:3}"
    until (($(count "$text") > before)); do
        ((SECONDS < end)) || { picture failure && fail "\"${*:3}\" has not led to \"$text\""; }
        sleep 0.2
    done
    sleep 2
}
opening() { leading_to "Page shown: $1" 120 "${@:2}"; }

# step_down PAGE CAPTION TIMES: clicks a spin box's left arrow, each time until its value changes
step_down() {
    local before place end=$((SECONDS + 180))
    place=($(spot "$1" "$2"))
    value() { import -silent -window root -crop "60x10+$((place[0] + 6))+$((place[1] - 5))" rgb:- | cksum; }
    point "$1" "$2" && sleep 2
    for _ in $(seq "$3"); do
        before=$(value)
        xdotool click 1
        while [ "$(value)" = "$before" ]; do
            ((SECONDS < end)) || { picture failure && fail "\"$2\" does not move"; }
        done
        sleep 0.2
    done
}

rmdir "$user/Player"
as= start +trace=2
await "Page shown: FIRST_PROFILE_PAGE" 120
sleep 2
focus
for key in A n n; do press $key 0.1; done
opening KV2_MAIN press Return 0.1

opening DIFFICULTY click HOME Settings
opening DISPLAY click SETTINGS Display
step_down DISPLAY Quality 2  # a lower quality, since software draws the pictures
opening SELECTCIRCUITPAGE click SETTINGS Race
step_down SELECTCIRCUITPAGE "Ends by" 1  # the race ends after a share of the track's ten laps, now a half
step_down SELECTCIRCUITPAGE Laps 40  # down to a tenth: one lap
step_down SELECTCIRCUITPAGE Opponents 7  # two are left
opening SESSIONS click RACE Sessions
click SESSIONS "Practice 1"  # none
opening RULES click RACE Rules
step_down RULES Failures 2  # none
opening SELECTCIRCUITPAGE click RULES Done
picture weekend

opening MONITORPAGE click SELECTCIRCUITPAGE "Go to track"
# The game skips the practice: the race is the second session that begins.
for ((waited = 0; $(count "Entered VidMan::Restart()") < 2; ++waited)); do
    ((waited < 300)) || fail "the race has not begun"
    sleep 1
done
sleep 5
picture monitor
for _ in $(seq 20); do logged "Driving begins" || { click SESSION Drive && sleep 4; }; done
await "Driving begins: Race 1" 60
sleep 2
press i
await "Driving ends" 500
sleep 3
picture results
opening LEAVE_SESSION press Escape 0.1
leading_to "Entered Options::Setup()" 120 press Return 0.1

[ "$(result '//Race/Driver[isPlayer=1]/Name')" = Ann ] || fail "the results do not name the new profile"
[ "$(result '//Race/Driver[isPlayer=1]/Laps')" = 1 ] || fail "the results have not the one lap of the player"
[ "$(result 'count(//Race/Driver)')" = 3 ] || fail "the results have not the two opponents"

opening "REPLAY MINIMIZED" click HOME Replays
click "REPLAY MINIMIZED" APP_Unique_Selbox_ReplayFileList
leading_to "Entered VidMan::Restart()" 300 click "REPLAY MINIMIZED" Watch
sleep 10
logged "Page shown: MONITOR MAXIMIZED" || fail "the replay is not shown"
picture replay
press F12
waited=0
until [ -s "$user/ScreenShots/GRAB_000.JPG" ]; do
    ((++waited < 60)) || fail "F12 has not saved the picture of the replay"
    sleep 1
done
leading_to "Entered Options::Setup()" 120 click "MONITOR MAXIMIZED" "Back"
opening "EXIT GAME" click HOME Exit
press Return 0.1
await_end 120
echo "played: a new profile, a race and its replay, through the menus"
