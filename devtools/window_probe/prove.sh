#!/bin/bash
# prove.sh WINDOW_PROBE [PICTURE_FOLDER]: works a real window with xdotool, on a display of its own.
# Needs xvfb, openbox, xdotool, x11-utils, xclip and imagemagick. WM: another window manager; NO_WM=1: none;
# COMPOSITOR: one to run. With weston and xwayland it also tries Wayland.
set -u
probe=$1 pictures=${2:-} work=$(mktemp -d) failures=0
trap 'kill $(jobs -p) 2> /dev/null; wait; rm -rf "$work"' EXIT

# expect WHAT PATTERN COMMAND...: within five seconds the command's output matches.
expect() {
    local what=$1 pattern=$2 got; shift 2
    for _ in {1..50}; do
        got=$("$@" 2> /dev/null | tr '\n' ';')
        [[ $got =~ $pattern ]] && { echo "ok      $what"; return; }
        sleep 0.1
    done
    echo "FAILED  $what: $(tail -c 400 <<< "$got")"; failures=$((failures + 1))
}
rect() { xwininfo -name "${1:-Window probe}" | awk '/Absolute|Width|Height/ { printf "%s ", $NF }'; }
heard() { grep -v '^main 3 ' "$work/log"; }
forget() { sleep 0.6; : > "$work/log"; }
picture() { [ -z "$pictures" ] || { sleep 0.3; import -window root "$pictures/$1.png"; }; }
drag() { xdotool mousemove "$1" "$2" mousedown 1 sleep 0.1 mousemove $((($1 + $3) / 2)) $((($2 + $4) / 2)) sleep 0.1 mousemove "$3" "$4" mouseup 1; forget; }
click() { xdotool mousemove "$1" "$2" click 1; }
start() { "$probe" "$@" >> "$work/log" & pid=$!; expect "opens" IsViewable xwininfo -name "Window probe"; }
stop() { kill $pid; wait $pid; expect "ends on SIGTERM" '^0;$' echo $?; }
idle() {
    sleep 1; local before=$(cut -d' ' -f1 /proc/$pid/schedstat); sleep 5
    awk -v ns=$(($(cut -d' ' -f1 /proc/$pid/schedstat) - before)) -v what="$1" 'BEGIN { printf "idle    %.3f %% of a core, %s\n", ns / 5e7, what }'
}

expect "says so without a display" '^No display[^;]*;$' bash -c "DISPLAY= '$probe' 2>&1"
expect "or with one that is not there" '^Cannot open the display[^;]*;$' bash -c "DISPLAY=:4711 '$probe' 2>&1"
Xvfb -displayfd 5 -screen 0 1280x800x24 -nolisten tcp -noreset 5> "$work/display" 2> /dev/null &
server=$!
expect "X server" '[0-9]' cat "$work/display"
export DISPLAY=:$(cat "$work/display")
if [ -z "${NO_WM:-}" ]; then
    ${WM:-openbox} &> /dev/null &
    expect "window manager" 'window id' xprop -root _NET_SUPPORTING_WM_CHECK; sleep 1
fi
[ -z "${COMPOSITOR:-}" ] || { $COMPOSITOR & sleep 1; }

xdotool mousemove 5 790; start
expect "lands on the pixel" '^200 150 500 300 $' rect
expect "has its icons" '= 16, 16, 4292360752' xprop -name "Window probe" 32c ' = $0, $1, $2' _NET_WM_ICON
expect "has a shape" 'Window shape extents' xwininfo -shape -name "Window probe"
idle "pointer outside"; xdotool mousemove 500 300; idle "pointer inside"

forget; xdotool click --repeat 2 --delay 20 1
expect "a bounce is two presses" 'main 4 at 300,150;main 5 at 300,150;main 4 ' heard
forget; xdotool click --repeat 2 --delay 100 1 click 4 click 5
expect "double-click and wheel" 'main 4 .*main 8 at 300,150.*main 24 = 3;main 24 = -3' heard
forget; xdotool key Left type --delay 100 'aö'; xdotool key Return
expect "keys and text" 'main 38 = 37;.*main 39 = 97;.*main 39 = 246;.*main 39 = 13;' heard
forget; xdotool key alt+x; setxkbmap ru; xdotool keydown ctrl key 38 keyup ctrl; setxkbmap us
expect "shortcuts type nothing, and work in Cyrillic" '^(main 37 = [0-9]+;)*main 38 = 17;main 38 = 65;main 39 = 1;main 37 = 65;' heard
xdotool key ctrl+c
expect "copy" '^Köln;FM$' timeout 2 xclip -o -selection clipboard
printf 'ö\nb' | xclip -selection clipboard -loops 1; sleep 0.3; xdotool key ctrl+v
expect "paste" 'clipboard 4' heard
xdotool mousemove 260 220; sleep 0.8; picture tooltip

xdotool mousemove 500 300; forget; xdotool key F1; picture menu; click 400 400
expect "a click elsewhere closes the menu, and is eaten" 'side 1 = 0;main 37 = 112;side 11 = 0;side 2 = 0;(main 3[12] = 0;)*$' heard
forget; xdotool mousemove 500 300 mousedown 3 sleep 0.2 mousemove 520 340 sleep 0.1 mouseup 3 click 1
expect "a press slides into the menu" 'side 3 at 20,30;.*side 7 at 20,30;.*side 2 ' heard
xdotool key F3; picture alpha; click 500 300; forget
xdotool mousemove 510 310; expect "hovers after windows closed under a press" 'main 3 at 310,160' cat "$work/log"
forget; xdotool key F4
expect "warps" '^x:450 y:250 ' xdotool getmouselocation
expect "without an event" '^0;$' grep -c '^main 3 ' "$work/log"
xdotool mousedown 1 sleep 0.1 mousemove 100 700 sleep 0.1 mouseup 1
expect "drags beyond the edge" 'main 3 at -100,550;.*main 5 at -100,550' cat "$work/log"; forget

drag 400 160 500 210;   expect "moves" '^300 200 500 300 $' rect
drag 500 210 205 210;   expect "snaps" '^0 200 500 300 $' rect
drag 400 210 300 210;   expect "hangs over the edge" '^-100 200 500 300 $' rect  # metacity and icewm don't let it
drag $(($(rect | cut -d' ' -f1) + 400)) 210 600 160
drag 698 448 798 548;   expect "sizes" '^200 150 600 400 $' rect
drag 206 156 306 256;   expect "sizes from the top left" '^300 250 500 300 $' rect; picture sized
click 380 360;          expect "maximises" '^0 0 1280 800 $' rect; picture maximised
forget; xdotool mousemove 600 10 click --repeat 2 --delay 100 1
expect "restores" '^300 250 500 300 $' rect
sleep 0.6; expect "no echo of that" '^1;$' grep -c '^main 14 ' "$work/log"
xdotool search --name "Window probe" windowsize 450 280; forget; click 700 500
expect "follows a change from outside" 'main 4 at 400,250' heard; picture outside

if [ -z "${NO_WM:-}" ]; then
    click 380 320;      expect "minimises" IsUnMapped xwininfo -name "Window probe"
    xdotool search --name "Window probe" windowactivate --sync 2> /dev/null; forget
    expect "comes back" '^300 250 450 280 $' rect; picture restored
    stop; start "$work/state.ini"
    drag 400 160 210 410; drag 508 698 308 798; click 80 550
    expect "docks" '^0 0 270 800 $' rect; picture docked
    expect "takes its strip" '= 270, 0, 1010, 800' xprop -root _NET_WORKAREA
    forget; drag 268 400 318 400
    expect "widens its strip" '= 320, 0, 960, 800' xprop -root _NET_WORKAREA
    stop; start "$work/state.ini"
    expect "is docked after a restart" '^0 0 320 800 $' rect
    expect "without a taskbar button, on top" 'SKIP_TASKBAR.*ABOVE|ABOVE.*SKIP_TASKBAR' xprop -name "Window probe" _NET_WM_STATE
    idle "docked"; drag 100 10 700 400
    expect "is torn off" '^550 200 300 400 $' rect
    expect "gives its strip back" '= 0, 0, 1280, 800' xprop -root _NET_WORKAREA
else
    forget; click 380 320
    expect "goes on where nobody minimises it" 'main 14 ' heard
fi

xdotool key F5; expect "turns half transparent" '= 21[0-9]{8};' xprop -name "Window probe" _NET_WM_WINDOW_OPACITY
forget; xdotool key F2; expect "a modal window" IsViewable xwininfo -name Box; picture modal
expect "has the keyboard" '^Box;$' xdotool getwindowfocus getwindowname
stop; expect "the session's end is heard" 'main 35 ' heard
start; xdotool search --name "Window probe" windowclose
expect "ends when another program destroys its window" '^(Z.*)?$' ps -o stat= -p $pid
xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER 'Xft.dpi: 144'; start
expect "takes the desktop's dpi" 'dpi 144' heard; picture dpi144; stop
if command -v weston > /dev/null; then
    XDG_RUNTIME_DIR=$work weston --backend=x11-backend.so --use-pixman --xwayland --width=900 --height=600 &> "$work/weston" &
    expect "Wayland" 'on display :[0-9]' cat "$work/weston"
    outer=$DISPLAY desktop=$(xdotool search --sync --class weston | tail -1)
    DISPLAY=$(grep -o 'on display :[0-9]*' "$work/weston" | grep -o ':.*'); start
    DISPLAY=$outer xdotool mousemove 5 790 sleep 0.1 mousemove --window $desktop 280 220  # weston has to see it enter
    expect "the pointer arrives" '^x:280 y:220 ' xdotool getmouselocation; forget
    DISPLAY=$outer xdotool mousemove --window $desktop 60 500
    expect "the pointer leaves for where X loses it" 'main 33 ' heard
    stop; DISPLAY=$outer
fi
start; forget; kill -9 $server
expect "the end of the X server is the session's" 'main 35 ' heard
expect "and ends the program" '^(Z.*)?$' ps -o stat= -p $pid
echo "$failures failed"; [ $failures = 0 ]
