#!/usr/bin/env bash
# The three test tools: each starts on the example's files, is set running, leaves a picture, and ends with Escape.
SIZE=1280x720
source "$(dirname "$0")/player.sh"

click() { xdotool mousemove "$1" "$2" sleep 0.5 mousedown 1 sleep 0.5 mouseup 1 sleep 0.5; }

# moves AREA: until the picture there is another than at first
moves() {
    local end=$((SECONDS + 60)) first
    look() { import -window root -crop "$1" rgb:- | cksum; }
    first=$(look "$1")
    while [ "$(look "$1")" = "$first" ]; do ((SECONDS < end)) || fail "nothing moves in $1"; done
}

# run TOOL ACTION...
run() {
    rm -f "$log"
    start "+$1"
    await "The test tool begins" 300
    focus
    "${@:2}"
    moves 600x600+400+50
    picture "$1"
    press Escape 1
    await_end 120
    (($(identify -format %k "$1.png") > 20)) || fail "$1 has drawn nothing"
    if grep -F 'pTool\' "$log"; then fail "$1 finds fault with its file"; fi
}

profile 'Active Sleep Time="20"'
# The clicks are on "Run Physics".
run pTool click 206 322
ls pTool/backups/default.ini.bak? >/dev/null || fail "the running editor has left no backup"
run tTool click 216 98
[ -s model_full.tgm ] || fail "the tyre tool has not written its model"
run cTool press ctrl+r 1
echo "played: the physics editor, the tyre tool and the contact test"
