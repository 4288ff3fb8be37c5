#!/usr/bin/env bash
# An operator goes through the dedicated server's pages, starts it, and ends it again.
SIZE=800x640
source "$(dirname "$0")/player.sh"

# page WIDTHxHEIGHT: waits for the window of that size, since several pages have the same caption
page() {
    local end=$((SECONDS + 60))
    until ((SECONDS > end)); do
        for window in $(xdotool search --onlyvisible --maxdepth 1 --name . 2>/dev/null); do
            xdotool getwindowgeometry "$window" 2>/dev/null | grep -q "Geometry: $1" || continue
            xdotool windowfocus "$window"
            picture "page-$1"
            return
        done
        sleep 0.2
    done
    fail "no page of $1"
}
click() { xdotool mousemove --window "$window" "$1" "$2" sleep 0.2 click 1 sleep 0.4; }

start +dedicated +portstart $((20000 + RANDOM % 10000))
page 420x210 && click 340 185                                   # Vehicles >>
page 620x500 && click 540 475                                   # Config >>
page 680x520 && click 450 76 && click 340 195 && click 600 495  # the second event to the top, Options >>
page 740x580 && click 250 46 && xdotool type "Sunday @ the oval"
click 660 555                                                   # Load Track >>
await "Dedicated server prepping event: Rookmoor" 60
await "*** Opening Rookmoor" 120
page 720x610 && click 670 585                                   # Exit
page 400x100 && click 240 75                                    # Yes
await_end 60
grep -qF 'Default Game Name="Sunday @ the oval"' "$user/Multiplayer.ini" || fail "the race's name was not kept"
