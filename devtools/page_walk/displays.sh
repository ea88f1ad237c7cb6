#!/bin/bash
# displays.sh BUILD PICTURE_FOLDER [SECONDS]: works Farview's displays as an operator does. It takes a picture of each
# view memory and tells the processor time that it costs over SECONDS; then it changes a display and its source,
# enlarges it, drags the split, restarts, and checks that all is as it was left. Last come eight analysers at once.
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
has_setting() { find "$work" -name '*Remote.ini' -exec cat {} + | tr -d '\r' | grep -qx "$1"; }
same_below_displays() { [ "$(compare -metric AE -extract 1280x360+0+440 "$pictures/$1.png" "$pictures/$2.png" null: 2>&1)" = 0 ]; }
# The lists of the page "Display Settings", while the split has not been moved.
choose() { local -A x=([display]=85 [category]=238 [instrument]=389 [group]=858 [source]=1028 [channel]=1186); click "${x[$1]}" $((493 + 34 * $2)); }

start_display
start_engine
value CVX/rds/rds_enable=1 > /dev/null
start_gui
for n in 1 2 3 4 5 6; do
    memory $n
    measure "memory $n"
    picture memory-$n
done

memory 2
click 960 220  # the RTA
choose instrument 3
choose group 2
choose channel 3
picture changed
xdotool mousemove --window "$window" 960 220 click --repeat 2 --delay 80 1
picture enlarged
click 640 400
drag 1253 393 0 60
click 960 220
xdotool mousemove 0 0
picture before-restart
kill $gui; wait $gui
check 'the instrument is stored' has_setting 'VisCat_.*_mem1=fft_spectrum_analyzer'
check 'its source is stored' has_setting 'pp_mpx_output_Ch0_mem1=R'
start_gui
sleep 1
picture after-restart
check 'page, split and choices are as they were left' same_below_displays before-restart after-restart

memory 4
for n in 1 2 3 4 5 6 7 8; do
    choose display $n
    choose category 2
    choose instrument $((n % 3 + 1))
done
measure 'eight analysers'
picture eight
exit $failures
