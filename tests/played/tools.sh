#!/usr/bin/env bash
# The three test tools: each starts on the example's files, is set running, leaves a picture, and ends with Escape.
SIZE=1280x720
source "$(dirname "$0")/player.sh"

click() { xdotool mousemove "$1" "$2" sleep 0.5 mousedown 1 sleep 0.5 mouseup 1 sleep 0.5; }

# within SECONDS TEST...: waits until the test holds
within() {
    local end=$((SECONDS + $1))
    until "${@:2}"; do ((SECONDS < end)) && sleep 0.5 || return 1; done
}
view() { import -silent -window root -crop 600x600+400+50 "$@"; }
is_drawn() { (($(view -format %k info:) > 2)); }
differs_from() { [ "$(view rgb:- | cksum)" != "$1" ]; }

# set_moving COMMAND...: repeats the click until the picture moves, since a busy machine may miss one.
set_moving() {
    for _ in 1 2 3; do
        "$@"
        within 30 differs_from "$(view rgb:- | cksum)" && return
    done
    fail "nothing moves"
}

# run TOOL ACTION...
run() {
    rm -f "$log"
    start "+$1"
    await "The test tool begins" 300
    within 120 is_drawn || fail "$1 draws nothing"
    sleep 3
    focus
    set_moving "${@:2}"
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
