#!/usr/bin/env bash
# A short race, with the player's car handed to the AI by its key. Prints the finishing order.
source "$(dirname "$0")/player.sh"

laps=2 cars=8
profile "GPRIX Race Laps=\"$laps\"" "GPRIX Opponents=\"$((cars - 1))\"" 'GPRIX Formation Lap="0"' \
    'GPRIX Failure Rate="0"' 'Starting Pos="3"' "Shadows=\"${SHADOWS:-0}\""
start +skipoptions +quickrace
await "Driving begins: Race 1" 300
focus
press i
press Prior
await "The player has completed lap 1" 400
picture screenshot
await_end 400

xmllint --noout "$(results_file)" || fail "the results are not well-formed"
for ((place = 1; place <= cars; ++place)); do
    driver="//Race/Driver[Position=$place]"
    [ "$(result "$driver/Laps")" -ge 1 ] || fail "nobody with a lap is in place $place"
    printf '%2d  %-22s %-26s %s laps, best %.3f s\n' $place "$(result "$driver/Name")" \
        "$(result "$driver/VehName")" "$(result "$driver/Laps")" "$(result "$driver/BestLapTime")"
done
[ "$(result '//Race/Driver[Position=1]/Laps')" = $laps ] || fail "the winner has not driven $laps laps"
echo "results:    $(results_file)"
echo "screenshot: $PWD/screenshot.png"
echo "log:        $log"
