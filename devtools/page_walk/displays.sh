#!/bin/bash
# displays.sh BUILD PICTURE_FOLDER [SECONDS]: works Farview's displays as an operator does. It takes a picture of each
# view memory and tells the processor time that it costs over SECONDS; then it changes a display and its source,
# enlarges it, drags the split, restarts, and checks that all is as it was left.
set -u
build=$1 pictures=$2 seconds=${3:-10}
. "$(dirname "$0")/bench.sh"

memory() { click $((1049 + 41 * ($1 - 1))) 60; }
cpu_ticks() { awk '{ print $14 + $15 }' "/proc/$gui/stat"; }
measure() {
    sleep 1
    local before=$(cpu_ticks)
    sleep "$seconds"
    echo "$1: $((($(cpu_ticks) - before) / seconds)) % of a core, $(awk '/VmRSS/ { print int($2 / 1024) }' "/proc/$gui/status") MB"
}
settings() { find "$work" -name '*Remote.ini' -exec cat {} + | tr -d '\r'; }
has_setting() { settings | grep -qx "$1"; }
same_page() { [ "$(compare -metric AE -extract 1280x200+0+600 "$pictures/$1.png" "$pictures/$2.png" null: 2>&1)" = 0 ]; }

start_display
start_engine
value CVX/rds/rds_enable=1 > /dev/null
start_gui
for n in 1 2 3 4 5 6; do
    memory $n
    measure "memory $n"
    picture memory-$n
done
