#!/usr/bin/env bash
# The start folder follows the example, but for what a person has changed in it.
set -euo pipefail
lay=$(realpath "$(dirname "$0")/../../scripts/lay")
rm -rf "$2"
mkdir -p "$2/build/content/A folder"
cd "$2"
offer() { for name in kept updated deleted; do echo "$1" >"build/content/A folder/$name"; done; }
expect() { [ "$(cat "run/A folder/$1")" = "$2" ] || { echo "lay.sh: $1 does not hold \"$2\"" >&2 && exit 1; }; }

offer first
"$lay" build run
echo mine >"run/A folder/kept"
rm "run/A folder/deleted"
for version in second third-one; do
    offer $version
    "$lay" build run | grep -F "A folder/kept" >/dev/null
    expect kept mine
    expect updated $version
    expect deleted $version
done

# Two starts at once do not take each other's files.
seq 1000000 >"build/content/A folder/long"
"$lay" build run >/dev/null &
"$lay" build run >/dev/null
wait $!

# A person may keep a folder elsewhere, behind a link. A full disk takes nothing from it, not even in the middle of a
# file, and the next time all is laid.
mv "run/A folder" mine
ln -s ../mine "run/A folder"
offer fourth
seq 1000 >"build/content/A folder/long"
(ulimit -f 1 && ! "$lay" build run &>/dev/null)
expect updated third-one
"$lay" build run >/dev/null
expect kept mine
expect updated fourth
cmp "build/content/A folder/long" "run/A folder/long"

# A link may also lead back to the example itself.
ln -sfn "../build/content/A folder" "run/A folder"
offer fifth
"$lay" build run >/dev/null
expect kept fifth
echo "laid: changed files are kept"
