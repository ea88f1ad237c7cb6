#!/bin/bash
# Works the front-panel menu against a real engine, and leaves pictures to be looked at.
#
#     prove.sh BUILD_FOLDER PICTURE_FOLDER [walk knob lock restart random speed]
#
# Needs what page_walk/bench.sh needs.
build=$1 pictures=$2
shift 2
. "$(dirname "$0")/../page_walk/bench.sh"

volume=CVX/hp/headphone_volume
small="SizeX=244 SizeY=68 monoskin max_displays=1"
wait_for_window() { eventually find_window '^Corvex' > /dev/null && window=$(find_window '^Corvex' | tail -1); }
start_panel() { start_gui fp menu "ini_file=$work/panel-$((++panels)).ini" "$@"; sleep 1; }
stop_panel() { kill $gui; wait $gui; }
picture() { sleep 0.4; import -window root -crop "$(xdotool getwindowgeometry $window | sed -n 's/.*Geometry: //p')+0+0" +repage "$pictures/$1.png"; }
title_ends() { [[ $(xdotool getwindowname "$window") == *$1 ]]; }
is_not() { [ "$(value "$1")" != "$2" ]; }
preset_is() { curl -s "http://127.0.0.1:7380/parameter/CVX/proc/presetname?plain_list" | grep -q "Current Preset: \"$1\""; }

# Left, Right, Up, Down, Press; + turns. As keys, and as the mouse that the appliance's knob is.
declare -A keys=([L]=Left [R]=Right [U]=Up [D]=Down [P]=KP_Begin [+]=Next [-]=Prior)
declare -A buttons=([L]=1 [R]=8 [U]=2 [D]=3 [P]=9)
hit() { for ((i = 0; i < ${#1}; ++i)); do xdotool key "${keys[${1:i:1}]}" sleep 0.05; done; sleep 0.3; }
push() { for ((i = 0; i < ${#1}; ++i)); do xdotool click "${buttons[${1:i:1}]}" sleep 0.05; done; sleep 0.3; }
spin() { xdotool click --repeat "$1" --delay 20 5 sleep 0.3; }
type_text() { hit R; sleep 0.5; hit LLLLLLLLLL; xdotool type "$1"; xdotool key Return sleep 0.5; }

walk() {
    mkdir -p "$pictures"/{large,small}
    check "every item at 640 x 480" "$build/devtools/menu_walk/menu_walk" change "pictures=$pictures/large"
    check "every item at 244 x 68" "$build/devtools/menu_walk/menu_walk" $small "pictures=$pictures/small"
}

knob() {
    for size in "" "$small"; do
        local suffix=${size:+-small}
        value CVX/proc/presetname=Standard > /dev/null
        start_panel $size spin_message=$([ "$size" ] && echo 3 || echo 1)
        spin 30
        picture "hint$suffix"
        push RRDDDDDDDDDDDDDDDDDDDDRDDDDDDDD
        before=$(value $volume)
        spin 30
        check "the wheel sets the volume ($before)" eventually is_not $volume "$before"
        push R
        picture "slider$suffix"
        push PLLDRRDDRUUUUUUUR
        check "a preset is loaded" eventually preset_is Gentle
        picture "presets$suffix"
        push LLDRR
        spin $([ "$size" ] && echo 9 || echo 5)
        push R
        picture "keyboard$suffix"
        xdotool key Return sleep 0.5
        push DDR
        picture "saved$suffix"
        check "and saved under a typed name" eventually preset_is 'Gentle[a-z]'
        push LL
        check "Left leads home" title_ends Corvex
        stop_panel
    done
}

lock() {
    read_values() { value $volume; value CVX/io/input_gain_db; }
    value Sys/system_config/security_password=secret > /dev/null
    start_panel
    check "it starts locked" title_ends "Unit Locked"
    picture locked
    before=$(read_values)
    hit DDDDDD
    hit UDRUDRDUURDDRUUD
    xdotool key Escape ctrl+w alt+F4 Home Home
    push LL
    spin 30
    check "keys, gesture, Ctrl+W and Alt+F4 leave it locked" title_ends "Unit Locked"
    hit UUUUUUU
    type_text wrong
    hit DRL
    picture wrong-password
    check "a wrong password too" title_ends "Unit Locked"
    check "nothing has changed" [ "$before" = "$(read_values)" ]
    hit U
    type_text secret
    hit DR
    check "the right one opens it" title_ends Corvex
    hit UUUDRUDRDUURDDRUUD
    check "and then the gesture works" title_ends "Maintenance Menu"
    picture maintenance
    stop_panel
    value Sys/system_config/security_password= > /dev/null
}

restart() {
    start_gui menu retry
    for round in 1 2 3; do
        xdotool windowactivate --sync $window
        hit "RDRDRR"
        check "a keyboard is open" eventually title_ends "Preset Name"
        kill -9 $engine
        wait $engine 2> /dev/null
        start_engine
        sleep 2
        wait_for_window
        check "the menu is back after the engine's restart" title_ends Corvex
    done
    check "it ends cleanly" stop_panel
}

# The System menu is left alone: it could set a password or close the port.
random() {
    start_panel
    local names=(Left Left Right Right Right Up Down Down Down KP_Begin Next Prior Home End Escape) count=0
    for ((end = SECONDS + 60; SECONDS < end; count += 25)); do
        kill -0 $gui 2> /dev/null || break
        [[ $(xdotool getwindowname "$window" | tee -a "$work/titles") == *" - System"* ]] && xdotool key Escape Left Left Left Left Left Left Left Up Up Right
        xdotool key --delay 8 Right $(for _ in {1..24}; do echo "${names[RANDOM % ${#names[@]}]}"; done)
    done
    echo "        $count keys; seen in $(sort -u "$work/titles" | wc -l) different menus"
    check "it is still there after a minute of random keys" kill -0 $gui
    kill -0 $gui 2> /dev/null || tail -n 5 "$work"/{titles,gui.log,engine.log} "$work"/engine/log/Remote_Conn*/*
    check "and ends cleanly" stop_panel
    check "without a sanitizer's report" [ "$(grep -c 'Sanitizer\|runtime error' "$work/gui.log")" = 0 ]
}

speed() {
    cpu_ticks() { awk '{ print $14 + $15 }' /proc/$gui/stat; }
    measure() { local start=$(cpu_ticks); sleep 20; echo "        $1: $(awk "BEGIN { print ($(cpu_ticks) - $start) / 20 }") % of a core"; }
    start_panel
    measure "640 x 480, two meters and a spectrum"
    hit RRDDDDDDDDDDDDDDDDDDDDUR+++++
    measure "640 x 480, two meters"
    stop_panel
    start_panel $small
    measure "244 x 68, one meter"
    stop_panel
}

start_display
start_engine
for proof in ${@:-walk knob lock restart random speed}; do $proof; done
exit $((failures > 0))
