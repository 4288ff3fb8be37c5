#!/usr/bin/env bash
# The three test tools: each starts on the example's files, is set running, leaves a picture, and ends with Escape.
SIZE=1280x720
source "$(dirname "$0")/player.sh"

click() { xdotool mousemove "$1" "$2" sleep 0.5 mousedown 1 sleep 0.5 mouseup 1 sleep 0.5; }

# run TOOL [X Y]: the place of its "Run Physics"
run() {
    rm -f "$log"
    start "+$1"
    await "The test tool begins" 300
    focus
    if (($# > 1)); then click "$2" "$3"; fi
    xdotool mousemove 640 700 sleep 2
    picture "$1"
    press Escape 1
    await_end 120
    (($(identify -format %k "$1.png") > 20)) || fail "$1 has drawn nothing"
    if grep -F 'pTool\' "$log"; then fail "$1 finds fault with its file"; fi
}

profile 'Active Sleep Time="20"'
run pTool 206 322
ls pTool/backups/default.ini.bak? >/dev/null || fail "the running editor has left no backup"
run tTool 216 98
[ -s model_full.tgm ] || fail "the tyre tool has not written its model"
run cTool
echo "played: the physics editor, the tyre tool and the contact test"
