#!/usr/bin/env bash
# The start of a race with its presentation and an instant replay; then the program, started anew in its automatic
# mode, plays what was saved.
source "$(dirname "$0")/player.sh"

profile 'GPRIX Opponents="5"' 'GPRIX Formation Lap="0"' 'GPRIX Grid Walkthrough="1"' 'Starting Pos="3"' \
    'Instant Replay Length="10"' 'Exit Menu="0"' "Shadows=\"${SHADOWS:-0}\""
start +skipoptions +quickrace
await "Driving begins: Race 1" 300
focus
press i
sleep 9 # the race has to last: there is nothing to wait for but time
picture gridwalk
press space
sleep 20
press r
await "The instant replay begins" 30
sleep 4
picture instant
await "The replay view has ended" 120
press Escape
await_end 120
replay=$user/Replays/"Larkfield Ring 1.Vcr"
[ "$(zcat "$replay" | tail -c +15 | head -c 4)" = ZPLY ] || fail "no replay was saved"

printf '[COMPONENTS]\nCustomVidRes=%s\n[AUTOLAUNCH]\nMode=Replay\n' "${size/x/ }" >"$user/Config.ini"
rm "$log"
start +skipoptions
await "The replay begins" 300
sleep 22
picture screenshot
await_end 120
[ "$(ls "$user/Replays")" = "Larkfield Ring 1.Vcr" ] || fail "watching has left files"
echo "replay:     $replay"
echo "screenshot: $PWD/screenshot.png"
