# What the played runs share: they start the real program in a start folder of its own and work it from
# outside, with keys, as a person does. Each is called as: RUN.sh BUILD FOLDER
set -euo pipefail
size=${SIZE:-640x480}
if [ -z "${KELVANE_OWN_DISPLAY:-}" ]; then
    # Without exec: as a container's first process xvfb-run would wait for ever.
    KELVANE_OWN_DISPLAY=1 xvfb-run -a -s "-screen 0 ${size}x24" "$0" "$@"
    exit
fi

root=$(realpath "$(dirname "${BASH_SOURCE[0]}")/../..")
source "$root/scripts/unattended.sh"
build=$(realpath "$1")
rm -rf "$2"
"$root/scripts/lay" "$build" "$2"
cd "$2"
export XDG_RUNTIME_DIR=$PWD  # for the lock between instances: runs may play side by side
user=$PWD/Forgeyard/UserData
log=$user/Log/trace.txt
mkdir -p "$user/Player"
printf '[COMPONENTS]\nCustomVidRes=%s\n' "${size/x/ }" >"$user/Config.ini"

fail() {
    echo "$(basename "$0"): $*" >&2
    tail -n 15 "$log" >&2
    exit 1
}

# profile SETTING...: makes a profile with these settings, each written as in its file: 'Autopit="1"'
# There are few frames a second, since software draws them.
profile() { printf '%s\n' 'Active Sleep Time="100"' "$@" >"$user/Player/Player.PLR"; }

# start ARGUMENT...: starts the program with the profile "Player"; `as= start` names no profile.
start() {
    "$build/kelvane" ${as-+profile Player} "$@" &
    program=$!
    trap 'kill -KILL $program 2>/dev/null || true' EXIT
}

# logged TEXT: whether the log has the text. With `from=START` only what follows START counts.
logged() { [ -f "$log" ] && grep -qF -- "$1" < <(sed -n "${from:+/$from/,\$}p" "$log"); }

# await TEXT SECONDS: waits until the log has the text
await() {
    local end=$((SECONDS + $2))
    until logged "$1"; do
        kill -0 $program 2>/dev/null || logged "$1" || fail "the program has ended before \"$1\""
        ((SECONDS < end)) || fail "no \"$1\" within $2 s"
        sleep 0.2
    done
}

focus() { xdotool mousemove 20 20 windowfocus "$(xdotool search --onlyvisible --pid $program | tail -n 1)"; }
press() { xdotool keydown "$1" sleep "${2:-0.3}" keyup "$1"; }  # KEY [SECONDS]
picture() { import -window root "$1.png"; }

await_end() {
    await "The program ends" "$1"
    wait $program || fail "the program has ended with code $?"
}

# result PATH: a value of the newest results file
results_file() { ls -t "$user"/Log/Results/*.xml | head -n 1; }
result() { xmllint --xpath "string($1)" "$(results_file)"; }
