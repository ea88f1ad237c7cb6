#!/bin/bash
# recording.sh BUILD PICTURE_FOLDER: records with Farview through splits, a kill and a full disk, and modulates a carrier
# with the Bessel tones of its MPX output. Needs flac, sox, mpg123, mp3val and python3-scipy, and mounts a small disk:
# run it under `unshare -Urmn`.
set -u
build=$(realpath "$1") pictures=$(realpath -m "$2") here=$(realpath "$(dirname "$0")")
. "$here/bench.sh"
cd "$work"  # where Farview looks for simulated_audio.ini
measure() { /usr/bin/python3 "$here/recording_checks.py" "$@"; }
farview_home=$work/data/Farview disk=$work/disk

open_recorders() {  # FOLDER SECONDS_IN_A_FILE: FLAC, WAV and MP3 of the input, under one button
    local formats=(0 4 2)
    {
        printf '[Version]\nVersion=2\n[Selectors]\nsssInstance=client_audio\nsssCore_client_audio=client_recorder\n'
        printf '[MPX Settings]\nsssDevice=Simulated Audio\nnfguiaudio_enable=%s\n' "${MPX:-0}"
        printf '[Local Audio][client_audio: client_recorder]\nstart_all_0=1\n'
        for i in 0 1 2; do
            printf 'rec_%s\n' "name_$i=Take" "folder_$i=$1" "split_$i=$2" "format_$i=${formats[i]}"
        done
    } > "$farview_home/Corvex - $(hostname) - Remote.ini"
    start_gui && sleep 2
}
close_gui() { kill "$@" $gui; wait $gui 2> /dev/null; }
press_record() { click 120 530; }
local_value() { curl -s "http://127.0.0.1:7480/parameter/client_audio/$1"; }
status_has() { local_value client_recorder/rec_status_0 | grep -q "$1"; }
are_valid() {
    flac -ts "$1"/*/*.flac && soxi "$1"/*/*.wav > /dev/null && mpg123 -qt "$1"/*/*.mp3 &&
        ! mp3val "$1"/*/*.mp3 | grep -v 'No supported tags' | grep -E 'WARNING|ERROR'
}

mkdir -p "$farview_home" "$disk"
sox -n -r 48000 -c 2 -b 16 "$work/tone.wav" synth 10 sine 997 gain -12
start_display
PROGRAMME=$work/tone.wav start_engine

open_recorders "$work/split" 3
local_value client_recorder/record_0=1 > /dev/null && sleep 1
check "a web page starts no recording" test ! -e "$work/split"
press_record && sleep 9.3 && picture recording && press_record && sleep 1
check "other programs accept the files" are_valid "$work/split"
check "they join to some 10 s of tone without a step" measure joined "$work/split" 9.5
close_gui

open_recorders "$work/killed" 0
press_record && sleep 4.7 && close_gui -KILL
check "after a kill they accept them too" are_valid "$work/killed"
check "and less than a second of 5 is missing" measure joined "$work/killed" 4

mount -t tmpfs -o size=110m small "$disk"
open_recorders "$disk" 0
press_record && sleep 3 && cat /dev/zero > "$disk/filler" 2> /dev/null
check "a full disk is shown" eventually status_has "Disk Full"
picture disk-full
check "the files are whole" are_valid "$disk"
check "and hold what came before" measure joined "$disk" 2.3
rm "$disk/filler"
check "with room it records again" eventually status_has "Recording"
close_gui
umount "$disk"

printf '[Simulated Audio]\nrecord0=%s\nrecord0_channels=0\n' "$work/mpx.wav" > simulated_audio.ini
MPX=1 open_recorders "$work/none" 0
local_value client_mpx/mpx_output_level=0 > /dev/null
for mode in 5 6 7; do
    local_value client_mpx/mpx_test_mode=$mode > /dev/null && sleep 3
    check "test mode $mode takes the carrier 50 dB down" measure bessel "$work/mpx.wav"
done
close_gui
exit $failures
