#!/bin/bash
# presets_and_rds.sh BUILD PICTURE_FOLDER: works Farview's preset pages and RDS texts with mouse and keys, and reads the
# results back from the engine: from its web pages, its preset folder and its composite. The last needs gr-rds.
set -u
build=$1 pictures=$2
. "$(dirname "$0")/bench.sh"
export LC_ALL=C.UTF-8

preset_is() { curl -s "http://127.0.0.1:7380/parameter/CVX/proc/presetname?plain_list" | grep -qF "Current Preset: \"$1\""; }
value_is() { [ "$(value "CVX/$1")" = "$2" ]; }
is_stored() { [ -n "$(find "$work" -ipath "*$1*" -name "${2// /_}.amx")" ]; }
tab() { click $((95 + 175 * $1)) 440; }  # of the upper row
type_into() { click "$1" "$2" && xdotool key ctrl+a type --delay 40 "$3" && xdotool key Return sleep 0.5; }

start_display
setxkbmap de  # xdotool loses characters that the layout lacks
RECORD=$work/composite.wav start_engine
start_gui
sleep 1

click 478 396 && click 700 605 && click 950 532
check "a preset is loaded" eventually preset_is Loud
tab 4 && sleep 1 && drag 320 643 100 0
check "a change marks it" eventually preset_is "Loud (M)"
picture changed
tab 0 && click 255 716
picture compared
tab 1 && type_into 600 585 "Late Night"
check "saving takes the mark away" eventually preset_is "Late Night"
check "the engine has the file" is_stored engine "Late Night"
check "this computer has a copy" is_stored local_copies "Late Night"
picture saved
tab 0 && click 330 619
check "the backup is recalled" eventually preset_is Loud
picture recalled
click 700 605 && click 410 716
picture delete-question
xdotool key Return sleep 1
check "the preset is deleted" eval '! is_stored engine "Late Night"'
picture deleted
tab 3 && click 950 538 && click 950 643
check "the level is Expert" eventually value_is proc/preset_adjustment_level 2
picture expert

# Clicks that a busy machine delivers all at once still meet the page before.
switch_rds_on() { click 584 396 && click 340 546 && click 340 620 && sleep 0.5 && value_is rds/rds_enable 1; }
check "RDS is on" eventually switch_rds_on
click 375 440
click 640 643 && click 640 690
type_into 250 588 "KÖLN FM"
type_into 700 588 "Grüße aus Köln"
sleep 20
picture rds
kill "$gui" "$engine" && wait "$engine"
/usr/bin/python3 "$(dirname "$0")/../rds_stream/decode_composite.py" "$work/composite.wav" 2>&1 |
    sed 's/×/\\xd7/' | tee "$work/decoded"
# The decoder prints the codes of the RDS character table.
check "a receiver shows the name" grep -qF 'K\xd7LN FM' "$work/decoded"
check "and the radio text" grep -qF 'Gr\x99\x8de aus K\x97ln' "$work/decoded"
exit $failures
