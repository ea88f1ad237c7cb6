#!/bin/bash
# touch.sh GALLERY: a finger works a drop list. Xvfb knows no touch, so this runs an Xorg of its own, for which it must be
# root, if only in a namespace. Needs xserver-xorg-core, xserver-xorg-video-dummy and openbox.
set -u
work=$(mktemp -d) failures=0
trap 'kill $(jobs -p) 2> /dev/null; wait; rm -rf "$work"' EXIT
cat > "$work/xorg.conf" << END
Section "ServerFlags"
    Option "AutoAddDevices" "false"
EndSection
Section "Device"
    Identifier "card"
    Driver "dummy"
EndSection
Section "Monitor"
    Identifier "monitor"
    HorizSync 5-1000
    VertRefresh 5-200
    Modeline "1280x800" 83.50 1280 1352 1480 1680 800 803 809 831
EndSection
Section "Screen"
    Identifier "screen"
    Device "card"
    Monitor "monitor"
    DefaultDepth 24
    SubSection "Display"
        Modes "1280x800"
    EndSubSection
EndSection
$(for device in PointerAbsolute Keyboard Touch; do printf '%s\n' 'Section "InputDevice"' "Identifier \"$device\"" \
    'Driver "inputtest"' "Option \"DeviceType\" \"$device\"" "Option \"SocketPath\" \"$work/$device\"" EndSection; done)
Section "ServerLayout"
    Identifier "layout"
    Screen "screen"
    InputDevice "PointerAbsolute" "CorePointer"
    InputDevice "Keyboard" "CoreKeyboard"
    InputDevice "Touch" "SendCoreEvents"
EndSection
END
Xorg -displayfd 5 -config "$work/xorg.conf" -logfile "$work/x.log" -nolisten tcp -novtswitch -sharevts 5> "$work/display" &> /dev/null &
until [ -s "$work/display" ]; do sleep 0.1; done
export DISPLAY=:$(cat "$work/display") HOME=$work
openbox &> /dev/null &
sleep 1; "$1" > "$work/log" 2> /dev/null & sleep 3

# Acts are "down X Y", "move X Y", "up X Y" and "wait SECONDS". The driver takes one client for its whole life.
python3 - "$work/Touch" down 432 82 up 432 82 wait 0.7 \
    down 120 142 wait 0.6 move 120 155 move 120 165 move 120 185 move 120 240 wait 0.3 up 120 240 wait 0.6 \
    down 120 142 up 120 142 wait 0.7 down 120 175 up 120 175 wait 0.5 << 'END'
import socket, struct, sys, time
driver = socket.socket(socket.AF_UNIX)
driver.connect(sys.argv[1])
driver.sendall(struct.pack("=IIHH", 12, 0, 1, 1))  # the protocol's version
driver.recv(64)
acts = sys.argv[2:]
while acts:
    act = acts.pop(0)
    if act == "wait":
        time.sleep(float(acts.pop(0)))
        continue
    place = [float(acts.pop(0)) * 65535 / 1279, float(acts.pop(0)) * 65535 / 799]
    kind = {"down": 18, "move": 19, "up": 20}[act]
    driver.sendall(struct.pack("=5I12s128d", 1056, 6, 1, kind, 0, b"\3", *place, *[0] * 126))
    time.sleep(0.05)
END
choices=$(sed -n 's/^control [0-9]*: kind 9, value //p' "$work/log" | tr '\n' ' ')
[ "$choices" = "2 0 " ] && echo "ok      slides into the menu, and then taps" || { echo "FAILED  chose: $choices"; failures=1; }
exit $failures
