#!/bin/bash
# prove.sh BUILD_FOLDER PICTURE_FOLDER [pages controls loss kills storm speed]: works Farview against an engine of its
# own, as an operator would, and leaves pictures to look at. Build Corvex, Farview, run_helper and page_walk first.
# Needs sox besides what bench.sh names. KILLS says how often the engine is killed.
set -u
build=$(realpath "$1") pictures=$2
. "$(dirname "$0")/bench.sh"
walk() { "$build/devtools/page_walk/page_walk" "$@"; }
is() { [ "$(value "$1")" = "$2" ]; }
is_not() { ! is "$@"; }
stop() { { kill "$@"; wait "${@: -1}"; } 2> /dev/null; }
has_question() { [ "$(find_window 'Connection Lost$' | wc -l)" = 1 ]; }
fingerprint() {  # of the area WxH+X+Y of $window, with the pointer out of the way
    xdotool windowactivate --sync "$window" mousemove --window "$window" 600 12 sleep 0.6
    import -window root -crop "$1" +repage -format %# info:
}

pages() {
    mkdir -p "$pictures"/{large,small}
    check 'every page at 1280 x 800' walk pictures="$pictures/large"
    check 'every page at 550 x 550' walk pictures="$pictures/small" width=550 height=550
}

controls() {
    local gain mode first firstGui area
    read -ra gain <<< "$(walk where=input_gain_db)"
    read -ra mode <<< "$(walk where=input_channel_mode)"
    area=300x90+$((gain[0] - 150))+$((gain[1] - 20))
    start_gui; first=$window firstGui=$gui
    drag "${gain[@]}" -80 0
    check 'a dragged bar reaches the engine' eventually is_not CVX/io/input_gain_db 0.0
    click "${mode[@]}"; picture controls-list; xdotool mousemove_relative 0 60 sleep 0.2 mousemove_relative 0 45 sleep 0.2 click 1
    check 'and so does a choice' eventually is_not CVX/io/input_channel_mode 0
    local before=$(fingerprint "$area"); picture controls-first

    start_gui
    check 'a second client shows the same' [ "$(fingerprint "$area")" = "$before" ]
    drag "${gain[@]}" 160 0
    value CVX/io/input_channel_mode=3 > /dev/null
    local after=$(fingerprint "$area")
    check 'it changes them' [ "$after" != "$before" ]
    window=$first
    check 'and the first follows' [ "$(fingerprint "$area")" = "$after" ]
    picture controls-followed
    stop $gui; stop $firstGui
    value CVX/io/input_gain_db=0 > /dev/null
}

kill_and_reconnect() {
    stop -9 $engine
    eventually has_question || return
    [ -z "${1:-}" ] || picture "$1"
    start_engine
    has_question && xdotool windowactivate --sync "$(find_window 'Connection Lost$')" key Return || return
    eventually eval '! find_window "Connection Lost$" > /dev/null' && wait_for_window
}

loss() {
    stop $engine
    sox -n -r 48000 -c 2 "$work/fading.wav" synth 3 sine 440 gain -12 pad 0 60
    PROGRAMME=$work/fading.wav start_engine
    value CVX/io/input_silence_time=5 > /dev/null
    value 'CVX/io/input_source_backup=Input%202' > /dev/null
    start_gui
    check 'a silent input gives way to the backup' eventually is CVX/io/input_status 1
    xdotool mousemove --window "$window" 600 12 click 5 click 5
    local tabs=$(fingerprint 1280x120+0+372); picture loss-backup
    check 'a killed engine brings one question, and Reconnect a window' kill_and_reconnect loss-question
    check 'on the same page' [ "$(fingerprint 1280x120+0+372)" = "$tabs" ]
    picture loss-back
    stop $gui
}

kills() {
    local round
    use() { echo "$(awk '/VmRSS/ { print $2 }' /proc/$gui/status) kB, $(ls /proc/$gui/fd | wc -l) files, $(ls /proc/$gui/task | wc -l) threads"; }
    start_gui
    for ((round = 0; round < ${KILLS:-100}; ++round)); do
        kill_and_reconnect || break
        sleep "0.$((RANDOM % 10))"
        ((round != 4)) || echo "after 5: $(use)"
    done
    check "$round reconnections; then $(use)" [ $round = "${KILLS:-100}" ]
    kill $gui
    check 'and a clean end' wait $gui
}

# Meant for the builds with sanitizers; ENGINE_BUILD then names one that keeps up with the audio.
storm() { check '1000 changes a second while pages open and close' walk storm=1000 seconds=30; }

speed() {
    ticks() { awk '{ print $14 + $15 }' /proc/$gui/stat; }
    load() { sleep 2; local from=$(ticks); sleep 10; echo "$1: $((($(ticks) - from) * 10)) ms of processor time in 10 s"; }
    local from=$(date +%s%3N)
    start_gui
    echo "first window after $(($(date +%s%3N) - from)) ms, $(($(ticks) * 10)) ms of processor time"
    load 'memory 1'
    click 1252 60; load 'memory 6'
    drag 1252 392 0 -330; load 'displays off'
    click 1050 60; xdotool windowminimize "$window"; load minimised
    grep VmRSS /proc/$gui/status
    stop $gui
    walk
}

start_display
start_engine
for proof in ${3:-pages controls loss kills storm speed} "${@:4}"; do
    rm -rf "$work/data"
    $proof
done
cat "$work/gui.log" 2> /dev/null
exit $failures
