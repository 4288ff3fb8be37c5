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

# What a full disk cuts short in the middle of a file is laid whole the next time.
seq 1000 >"build/content/A folder/long"
(ulimit -f 1 && ! "$lay" build run &>/dev/null)
"$lay" build run >/dev/null
cmp "build/content/A folder/long" "run/A folder/long"
echo "laid: changed files are kept"
