#!/usr/bin/env bash
# Through the menus: a quick race is begun, and driven to its end by the AI; then back
# to the main page and out of the program.
SIZE=1280x720
source "$(dirname "$0")/player.sh"

click() { xdotool mousemove "$1" "$2" sleep 0.5 click 1 sleep 1; }
way_on() { click 1140 668; }
restarts() { grep -c "Entered VidMan::Restart()" "$log"; }

profile 'GPRIX Race Laps="1"' 'GPRIX Opponents="1"' 'GPRIX Formation Lap="0"' 'GPRIX Failure Rate="0"' \
    'Shadows="0"'
start
await "Options object creation successful" 120
focus
press Return
sleep 1
way_on
# The monitor passes over the practice: the race is the second session that begins.
for ((waited = 0; $(restarts) < 2; ++waited)); do
    ((waited < 300)) || fail "the race has not begun"
    sleep 1
done
sleep 2
picture monitor
way_on
await "Driving begins: Race 1" 120
press i
await "Driving ends" 400
sleep 2
picture results
for key in Escape Return Escape Return; do
    press $key 0.1
    sleep 3
done
await_end 120

[ "$(result '//Race/Driver[isPlayer=1]/Laps')" = 1 ] || fail "the results have not the one lap of the player"
echo "played: a race from the menus"
