#!/bin/bash
# The whole rack-mounted box on simulated hardware: prove.sh BUILD [PICTURES]. One Sentrybox runs the engine, Glimmerout
# and a second Sentrybox, which runs the front panel. Takes two minutes, and this user's volatile registry, so give it a
# /dev/shm of its own, too. Needs what bench.sh needs.
here=$(dirname "$(realpath "$0")") build=$(realpath "$1") pictures=${2:-/tmp/appliance}
. "$here/../page_walk/bench.sh"
box=$work/box package=$build/devtools/update_package/update_package
remote() { python3 -B "$here/../remote_client/remote_client.py" 127.0.0.1 "$@"; }
ms() { date +%s%3N; }
child() { pgrep -P "$1" -x "$2"; }
count() { grep -c "$1" "$work/$2"; }
has() { (($(count "$1" "$2") >= ${3:-1})); }  # PATTERN FILE [TIMES]
cpu_ms() { awk '{ print ($14 + $15) * 10 }' "/proc/$1/stat"; }

# --- The hardware -------------------------------------------------------------------------------------------------------
simulate() {  # NAME SCRIPT OPTIONS...; takes orders through NAME.in
    mkfifo "$work/$1.in"
    python3 -B "$here/$2" "$work/$1" "${@:3}" <> "$work/$1.in" > "$work/$1.log" &
    eventually has ready "$1.log"
}
simulate lcd lcd_simulator.py --picture "$work/lcd.pgm" --baud 9600
simulate processor card_simulator.py
simulate management card_simulator.py --card QM468
Xvfb -displayfd 5 -screen 0 640x480x24 -noreset -nolisten tcp 5> "$work/display" 2> /dev/null &
eventually test -s "$work/display"
export DISPLAY=:$(cat "$work/display")

# --- The software -------------------------------------------------------------------------------------------------------
mkdir -p "$box/drive_e" "$box/drive_f" "$XDG_DATA_HOME/corvex/registry"
cp "$build"/src/{corvex/Corvex,farview/Farview,tools/sentrybox/Sentrybox,tools/glimmerout/Glimmerout} "$box"
cp "$box/Sentrybox" "$box/Panelbox"
"$package" keys "$work/station" && cp "$work/station.pub" "$box/update_key.pub" && "$package" keys "$work/stranger"
cat > "$XDG_DATA_HOME/corvex/registry/machine" << END
[SOFTWARE\\ZiVudidu]
HasQM424=dword:1
UserMedia=text:/dev/shm
[SOFTWARE\\ZiVudidu\\SerialPorts]
COM1=text:$work/management
COM3=text:$work/processor
COM6=text:$work/lcd
END
printf '[Inst 1: Settings]\nqm468_enable=1\nqm424_enable=1\nqm424_port=3\nupdate_from_gui=1\n' > "$work/engine/box - CfgOpt.ini"
cat > "$box/Sentrybox.ini" << END
[Launch]
LaunchPath=Corvex
LaunchParams=run ini_base=$work/engine/box "device=Simulated Audio"
[PreLaunch1]
LaunchPath=Glimmerout
[UtilityLaunch1]
LaunchPath=Panelbox
[RemoteUpdater]
LaunchPath=$work/engine/update/received.pak
LaunchParams=/IDENTIFY=$work/uploaded
END
cat > "$box/Panelbox.ini" << END
[Misc]
HideMousePointer=1
[Launch]
LaunchPath=Farview
$(grep -m1 '^LaunchParams=host' "$here/../../packaging/appliance/Sentrybox.ini")
[Updater]
LaunchPath=D:\\*.pak
ScanDriveLetters=D-G
END
"$box/Sentrybox" > "$work/shell.log" 2>&1 &
shell=$!
is_on_air() { curl -sf -m 1 -o /dev/null http://127.0.0.1:7380/status; }
is_new() { local now=$(child "$1" "$2") && [ "$now" != "$3" ] && [ -n "$now" ]; }  # PARENT NAME OLD_ID
panel_shows() { [ "$(import -window root -crop 244x68+0+0 -format %k info:)" -gt 1 ]; }
check "the engine comes up" eventually is_on_air
check "the front panel comes up" eventually panel_shows
panel_shell=$(child $shell Panelbox) lcd_program=$(child $shell Glimmerout)

# --- The LCD module -----------------------------------------------------------------------------------------------------
lcd_is_screen() {
    cmp -s <(import -window root -crop 244x68+0+0 ppm:- | convert - -channel G -separate -depth 8 gray:- | tr '\4' '\3') \
        <(tail -c 16592 "$work/lcd.pgm")
}
knob() { for button in "$@"; do xdotool click "$button" sleep 0.25; done; }
up=2 down=3 right=8
check "the menu is on the LCD, byte for byte" eventually lcd_is_screen
convert "$work/lcd.pgm" "$pictures/lcd-first.png"
for fault in "cut 8" "late 2" "double 6"; do
    echo "fault $fault" > "$work/lcd.in"
    knob $down
    check "and after answers that are ${fault% *}" eventually lcd_is_screen
done
knob $up $up $up
for device in lcd processor; do echo unplug > "$work/$device.in"; done
echo reset > "$work/lcd.in"  # it has its power from the same cable
sleep 1
used=$(cpu_ms "$lcd_program") cleared=$(count clear lcd.log) started=$(count "write 8006" processor.log)
sleep 5
used=$(($(cpu_ms "$lcd_program") - used))
check "without its port Glimmerout takes $used ms in 5 s" test $used -le 20
for device in lcd processor; do echo plug > "$work/$device.in"; done
check "the LCD comes back" eventually eval 'has clear lcd.log $((cleared + 1)) && lcd_is_screen'
check "the card comes back" eventually has "write 8006" processor.log $((started + 1))

# --- The cards ----------------------------------------------------------------------------------------------------------
sleep 2
writes=$(count ^write processor.log)
PYTHONPATH=$here/../remote_client python3 -B -c 'from remote_client import *
link = Link("127.0.0.1")
link.set_raw("/i2/c0/qm424_params.input_source_3_4", 5)
time.sleep(1)'
sleep 2
check "a changed parameter is one register write" test "$(count ^write processor.log)" = $((writes + 1))

# --- The watchdog -------------------------------------------------------------------------------------------------------
engine=$(child $shell Corvex) start=$(ms)
kill -KILL "$engine"
eventually is_new $shell Corvex "$engine"
restarted=$(($(ms) - start))
eventually is_on_air
check "a killed engine is started after $restarted ms, and answers after $(($(ms) - start)) ms" test $restarted -le 1000
sleep 3
engine=$(child $shell Corvex)
kill -STOP "$engine"; sleep 9; kill -CONT "$engine"; sleep 2
check "one that stands still for 9 s is left alone" test "$(child $shell Corvex)" = "$engine"
stop_and_time() {  # PARENT NAME
    local id=$(child "$1" "$2") start=$(ms)
    kill -STOP "$id"
    eventually is_new "$1" "$2" "$id"
    local took=$(($(ms) - start))
    check "a stopped $2 is replaced after $took ms" test $took -ge 9900 -a $took -le 11500
    eventually is_on_air && sleep 3 && eventually panel_shows
}
stop_and_time $shell Corvex
stop_and_time "$panel_shell" Farview

# --- Updates ------------------------------------------------------------------------------------------------------------
for maker in stranger:e station:f; do
    printf '#!/bin/sh\necho %s >> %s\nexit\n' "${maker%:*}" "$work/updates" > "$work/script"
    "$package" sign "$work/${maker%:*}.key" "$work/script" "$box/drive_${maker#*:}/update.pak"
done
panel=$(child "$panel_shell" Farview)
knob $down $right $right $right $(yes $down | head -30) $up $up $up $right  # System Information, USB Update
knob $right $down $down $down $right                                        # Run the Updater, past its warning to Yes
eventually is_new "$panel_shell" Farview "$panel" && eventually panel_shows
check "USB Update runs the signed update once, and no other" test "$(cat "$work/updates")" = station

engine=$(child $shell Corvex)
"$package" pack "$work/station.key" "$work/script" "$work/upload.pak" && remote update "$work/upload.pak" > /dev/null
check "an upload is handed to the watchdog, which runs it" eventually has "Corvex Updater" uploaded 2> /dev/null
check "and the engine is back" eventually eval 'is_new $shell Corvex $engine && is_on_air'

# --- The end ------------------------------------------------------------------------------------------------------------
sleep 3
kill $shell; wait $shell
check "the shell takes its programs along" eventually eval '! pgrep -f "^$box/" > /dev/null'
check "the LCD is left dark" eventually eval '[ "$(grep lights "$work/lcd.log" | tail -1)" = "lights 0 0" ]'
check "no device has seen a fault of protocol" eval '! grep -m3 PROTOCOL "$work"/*.log'
cp "$work"/*.log "$pictures"
exit $failures
