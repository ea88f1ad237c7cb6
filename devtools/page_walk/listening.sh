#!/bin/bash
# Listens in Farview to a real engine: listening.sh BUILD PICTURES [desktop|clocks|click]...
#   desktop  through ALSA's default device and PulseAudio, which also goes away and comes back
#   clocks   ten minutes ($MINUTES) on two simulated devices whose clocks are 100 ppm fast and slow
#   click    how long after its meter peak a click is heard
# Needs pulseaudio, libasound2-plugins, sox and python3-numpy besides what bench.sh needs, and a quiet machine.
build=$(realpath "$1") pictures=$(realpath -m "$2") here=$(dirname "$(realpath "$0")")
. "$here/bench.sh"
export XDG_RUNTIME_DIR=$work/run PROGRAMME=$work/programme.wav
mkdir -m 700 "$XDG_RUNTIME_DIR"
analyse() { /usr/bin/python3 "$here/listening.py" "$@"; }
local_value() { curl -s -o /dev/null "http://127.0.0.1:7480/parameter/$1"; }
end() { kill "$@"; wait "$@"; }

start_pulse() {
    pulseaudio -n --exit-idle-time=-1 -L module-native-protocol-unix -L 'module-null-sink sink_name=desk rate=48000' &> /dev/null &
    pulse=$!
    eventually pactl info &> /dev/null
}
make_tone() { sox -r 192000 -n -c 2 -b 24 "$PROGRAMME" synth 1 sine 1000 gain -12; }
open_page() { sleep 2; click 260 393; sleep 2; }  # Client Audio
switch_on() { click 90 625; sleep 1; }
hears() {  # LEAST MOST: dBFS of the tone
    timeout 3 parec -d desk.monitor --rate=48000 --latency-msec=50 > "$work/heard.raw"
    analyse tone "$work/heard.raw" "$@"
}

desktop() {
    make_tone; start_pulse; start_engine; start_gui no_save_gui
    open_page; switch_on
    check "Input is heard at its level" eventually hears -12.05 -11.95
    picture listening-input
    click 252 548
    check "MPX Output is heard, decoded" eventually hears -11 0
    picture listening-mpx
    end $pulse; sleep 2
    picture listening-gone
    start_pulse
    check "the sound server is back" eventually hears -11 0
    local_value client_audio/client_output/patch_point=input
    check "a script chooses the patch point" eventually hears -12.05 -11.95
    check "its servers are for this computer alone" test "$(ss -Hltn '( sport = 7400 or sport = 7480 )' | grep -c 127.0.0.1:)" = 2
    end $gui $engine $pulse
}

clocks() {
    local seconds=$((${MINUTES:-10} * 60)) guis=()
    make_tone; BUFFER=8192 start_engine  # so that a late engine loses no time
    for ppm in 100 -100; do
        mkdir "$work/$ppm" && cd "$work/$ppm" || return
        printf '[Simulated Audio]\noutputs=2\nclock_error_ppm=%s\nrecord0=heard.wav\n' $ppm > simulated_audio.ini
        ALSA_CONFIG_PATH=/dev/null start_gui no_save_gui  # so that there are no others
        guis+=($gui)
        open_page; click 700 625; sleep 1; xdotool mousemove 700 706 sleep 0.5 click 1 sleep 1  # the second device
        switch_on; click 1252 60  # meters alone
    done
    sleep $((seconds + 5))
    picture listening-clocks
    end "${guis[@]}" $engine
    for ppm in 100 -100; do check "no gap at $ppm ppm" analyse gaps "$work/$ppm/heard.wav" $seconds; done
}

click_and_meter() {
    sox -r 192000 -n -c 2 -b 24 "$PROGRAMME" synth 0.02 sine 1000 gain -3 pad 0 1.98
    start_pulse; start_engine; start_gui no_save_gui
    open_page; click 1150 548; switch_on; sleep 10  # Processed Output, with which the meters keep step
    check "a click is heard within 30 ms of its meter peak" analyse click 64 190
    end $gui $engine $pulse
}

start_display
for part in "${@:3}"; do [ "$part" = click ] && part=click_and_meter; $part; done
exit $failures
