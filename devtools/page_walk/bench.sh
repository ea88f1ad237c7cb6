# Sourced by scripts that work Farview by hand: an engine on the simulated sound device, a display of their own, and
# the acts of a user. Everything lives in $work and ends with the script. The engine takes its usual ports, so these
# scripts run in a network namespace, where no other engine can be taken for it.
# Needs xvfb, openbox, xdotool, imagemagick and curl. Set $build (such as build/dev) and $pictures first.
[ -z "$(ip route)" ] || { echo "Run it in a network namespace of its own (unshare -n, or unshare -Urn)."; exit 1; }
ip link set lo up
work=$(mktemp -d) failures=0
trap 'kill $(jobs -p) 2> /dev/null; wait; rm -rf "$work"' EXIT
export HOME=$work XDG_DATA_HOME=$work/data LSAN_OPTIONS=suppressions=$work/leaks
echo leak:libdbus-1.so > "$work/leaks"  # SDL's connection to the desktop bus loses one block
mkdir -p "$work/engine" "$pictures"

start_display() {  # [WIDTHxHEIGHT]
    Xvfb -displayfd 5 -screen 0 "${1:-1280x800}x24" -nolisten tcp 5> "$work/display" 2> /dev/null &
    until [ -s "$work/display" ]; do sleep 0.1; done
    export DISPLAY=:$(cat "$work/display")
    openbox &> /dev/null &
    sleep 0.5
}

# Input 2 plays the demo, and so does input 1 unless $PROGRAMME names a file.
# $ENGINE_BUILD takes it from another build. $RECORD names a WAV file for the composite, $BUFFER the frames of a block.
# With $FREE_RUN the device has no clock.
start_engine() {
    local from=${ENGINE_BUILD:-$build}
    [ -f "$work/demo.wav" ] || "$from/devtools/run_helper/run_helper" demo "$work/demo.wav"
    printf '[Simulated Audio]\nin0=%s:0\nin1=%s:1\nin2=%s:0\nin3=%s:1\n' "${PROGRAMME:-$work/demo.wav}"{,} "$work/demo.wav"{,} \
        > "$work/engine/simulated_audio.ini"
    [ -z "${RECORD:-}" ] || printf 'record0=%s\nrecord0_channels=2\n' "$RECORD" >> "$work/engine/simulated_audio.ini"
    [ -z "${BUFFER:-}" ] || echo "buffer=$BUFFER" >> "$work/engine/simulated_audio.ini"
    [ -z "${FREE_RUN:-}" ] || echo free_run=1 >> "$work/engine/simulated_audio.ini"
    "$from/src/corvex/Corvex" run "ini_base=$work/engine/bench" 'device=Simulated Audio' "lock_name=${work##*/}" >> "$work/engine.log" 2>&1 &
    engine=$!
    eventually curl -sf -o /dev/null http://127.0.0.1:7380/status
}

start_gui() {  # [options]; sets $gui and $window
    "$build/src/farview/Farview" host=127.0.0.1 "$@" >> "$work/gui.log" 2>&1 &
    gui=$!
    wait_for_window
}

find_window() { xdotool search --all --onlyvisible --pid $gui --name "$1" 2> /dev/null; }
wait_for_window() { eventually find_window '^Corvex - ' > /dev/null && window=$(find_window '^Corvex - ' | tail -1); }
eventually() { local end=$((SECONDS + 30)); until "$@"; do ((SECONDS < end)) || return; sleep 0.05; done; }
check() { if "${@:2}"; then echo "ok      $1"; else echo "FAILED  $1"; failures=$((failures + 1)); fi; }

click() { xdotool mousemove --window "$window" "$1" "$2" click 1 sleep 0.3; }
drag() {  # X Y ACROSS DOWN
    xdotool mousemove --window "$window" "$1" "$2" sleep 0.3 mousedown 1 sleep 0.2
    for _ in {1..10}; do xdotool mousemove_relative -- $(($3 / 10)) $(($4 / 10)) sleep 0.04; done
    xdotool sleep 0.2 mouseup 1 sleep 0.3
}
picture() { sleep 0.4; import -window root "$pictures/$1.png"; }
value() { curl -s -d '' "http://127.0.0.1:7380/parameter/$1" | sed -n 's/.*==<b>"\([^"]*\)".*/\1/p'; }  # CVX/io/key; CVX/io/key=text sets it
