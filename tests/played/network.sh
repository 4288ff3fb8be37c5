#!/usr/bin/env bash
# A dedicated server and two clients, each a program in a start folder of its own, race with AI cars. All
# three must write the same results, go on to the next track, and end in order when the server does.
SIZE=${SIZE:-400x300}
source "$(dirname "$0")/player.sh"

laps=1 opponents=3 clients=(Ada Ben)
top=$PWD firstPort=$((21000 + $$ % 50 * 200))
declare -A programs
trap 'kill -KILL "${programs[@]}" 2>/dev/null || true' EXIT

# turn_to NAME: chooses the instance that `await`, `focus` and `result` are about
turn_to() {
    user=$top/$1/Forgeyard/UserData
    log=$user/Log/trace.txt
    program=${programs[$1]:-}
}

prepare() {
    turn_to "$1"
    "$root/scripts/lay" "$build" "$top/$1"
    mkdir -p "$user/Player"
    cp "$top/Forgeyard/UserData/Config.ini" "$user"
}

launch() {  # NAME ARGUMENT...
    "$build/kelvane" +path="$top/$1" +profile Player +multiple +portstart $firstPort "${@:2}" &
    programs[$1]=$!
    turn_to "$1"
}

classification() {
    local file place
    file=$(ls "$user"/Log/Results/*R1.xml)
    for ((place = 1; place <= opponents + ${#clients[@]}; ++place)); do
        xmllint --xpath "concat($place, '  ', //Race/Driver[Position=$place]/Name, ', laps: ',
                                //Race/Driver[Position=$place]/Laps)" "$file"
    done
}

# The warm-up is short, and its clock stands until somebody is there. A late client may still join the race.
prepare server
mkdir "$user/DedicatedServer"
printf '%s\n' 'Run Practice1="0"' 'Run Warmup="1"' "MULTI Race Laps=\"$laps\"" 'MULTI Formation Lap="0"' \
    'MULTI Failure Rate="0"' 'MULTI Flag Rules="1"' 'MULTI Damage Multiplier="0"' \
    >"$user/DedicatedServer/DedicatedServer.PLR"
printf '%s\n' "Minimum AI=\"$opponents\"" 'Warmup Time="0"' 'Race Client Wait="20"' 'Closed Race Sessions="0"' \
    'Delay Between Sessions="3"' 'Delay After Race="2"' 'Join Password="sesame"' >>"$user/Multiplayer.ini"
for name in "${clients[@]}"; do
    prepare "$name"
    # The clients stay when they have finished, and so see the others finish.
    profile "Player Name=\"$name\"" 'No AI Control="1"' 'Old Tire Model="1"' 'Shadows="0"' \
        'Inactive Sleep Time="200"'
done
sed -i 's/^  RaceLaps/  WarmupDuration = 0.1\n&/' "$top"/*/Forgeyard/Locations/Larkfield/Larkfield.gdb

DISPLAY= launch server +dedicated +nowindow
await "*** Opening Larkfield" 300
address=127.0.0.1:$(sed -n 's/.*Hosting .* on port \([0-9]*\).*/\1/p' "$log")
for name in "${clients[@]}"; do launch "$name" +skipoptions +connect "$address" +password sesame; done

for name in "${clients[@]}"; do
    turn_to "$name"
    await "LOADING Human Slot \"$name\"" 300
    # Before that line there is no car to drive.
    from="LOADING Human Slot \"$name\"" await "Driving begins: Race 1" 300
    focus
    press i 1.5
done
await "The player has completed lap $laps" 400
picture screenshot

turn_to server
await "*** Opening Rookmoor" 400
for name in "${clients[@]}"; do
    turn_to "$name"
    await "Scene Base:    Rookmoor" 120
    from="Scene Base:    Rookmoor" await "LOADING Human Slot \"$name\"" 300
done

turn_to server
expected=$(classification)
echo "$expected"
for name in "${clients[@]}"; do
    grep -qF "$name, laps: $laps" <<<"$expected" || fail "$name has not driven $laps laps"
done
kill -TERM $program
await_end 120
for name in "${clients[@]}"; do
    turn_to "$name"
    await_end 300
    [ "$(classification)" = "$expected" ] || fail "$name has other results:"$'\n'"$(classification)"
    ! grep -qF sesame "$log" || fail "the password is in $name's log"
done
echo "screenshot: $top/screenshot.png"
echo "logs:       $top/*/Forgeyard/UserData/Log/trace.txt"
