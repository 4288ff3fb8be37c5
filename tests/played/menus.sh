#!/usr/bin/env bash
# A newcomer's first evening, by clicks and keys alone: a profile is made, a race of one lap is set up and
# driven by the AI; then the replay is watched, and the program is left.
SIZE=640x360
source "$(dirname "$0")/player.sh"

# Places are those of the script, which is twice as wide and high as the screen.
point() { xdotool mousemove $(($1 / 2)) $(($2 / 2)) sleep 0.5; }
click() { point "$1" "$2" && xdotool click 1 sleep 1; }
count() { grep -cF -- "$1" "$log" || true; }

# leading_to TEXT SECONDS COMMAND...: until the log has the text once more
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
way_on() { click 1140 668; }

# step_down X Y TIMES: on the left arrow of a spin box, each time until its value changes
step_down() {
    value() { import -silent -window root -crop "60x10+$(($1 / 2 + 6))+$(($2 / 2 - 5))" rgb:- | cksum; }
    local before end=$((SECONDS + 180))
    point "$1" "$2" && sleep 2
    for _ in $(seq "$3"); do
        before=$(value "$1" "$2")
        xdotool click 1
        while [ "$(value "$1" "$2")" = "$before" ]; do
            ((SECONDS < end)) || { picture failure && fail "the spin box at $1, $2 does not move"; }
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

opening DIFFICULTY click 795 43
opening DISPLAY click 560 95
step_down 262 178 2  # the quality: software draws this
opening SELECTCIRCUITPAGE click 410 43
step_down 1063 429 1  # it ends by a share of the track's ten laps, which is a half
step_down 1063 465 40  # a tenth
step_down 1063 501 7  # two opponents
opening SESSIONS click 905 335
click 402 180  # no practice
opening RULES click 630 95
step_down 1063 214 2  # no failures
opening SELECTCIRCUITPAGE way_on
picture weekend

opening MONITORPAGE way_on
# The monitor passes over the practice: the race is the second session that begins.
for ((waited = 0; $(count "Entered VidMan::Restart()") < 2; ++waited)); do
    ((waited < 300)) || fail "the race has not begun"
    sleep 1
done
sleep 5
picture monitor
for _ in $(seq 20); do logged "Driving begins" || { way_on && sleep 4; }; done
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

opening "REPLAY MINIMIZED" click 710 43
click 200 180
leading_to "Entered VidMan::Restart()" 300 way_on
sleep 10
logged "Page shown: MONITOR MAXIMIZED" || fail "the replay is not shown"
picture replay
leading_to "Entered Options::Setup()" 120 click 140 668
opening "EXIT GAME" click 1195 43
press Return 0.1
await_end 120
echo "played: a new profile, a race and its replay, through the menus"
