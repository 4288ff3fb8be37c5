#!/usr/bin/env bash
# A test day: out of the garage and round the track on the keyboard, through the views, and out with Escape.
source "$(dirname "$0")/player.sh"

# Nobody sees the road here, so the aids find the way.
profile 'Steering Help="3"' 'Brake Help="2"' 'Autopit="1"' 'Shadows="0"' 'GPRIX Opponents="0"'
start +skipoptions +testday
await "Driving begins" 300
focus
picture garage
xdotool keydown a
for key in comma period z; do press $key; done
await "The player has completed lap 1" 400
picture cockpit
for view in Insert Prior Next; do
    press $view
    press a 2
    picture "view-$view"
done
press Escape
await_end 120

[ "$(result '//Driver[isPlayer=1]/Laps')" -ge 1 ] || fail "the results have no lap of the player"
line=1
for step in PlayerFile::Enter VidMan::Enter Options::Setup VidMan::Init Steward::Init Steward::Restart \
    VidMan::Restart Options::Post VidMan::Post Options::Setup VidMan::Exit NetComm::Exit; do
    found=$(grep -n -m 1 "Entered $step()" < <(tail -n +$line "$log")) ||
        fail "\"Entered $step()\" is missing or out of order"
    line=$((line + ${found%%:*}))
done
echo "driven: a lap of a test day"
