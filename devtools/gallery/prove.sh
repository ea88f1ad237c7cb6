#!/bin/bash
# prove.sh GALLERY PICTURE_FOLDER [SECONDS]: on a display of its own, takes pictures of every page and dialog in every
# skin, ends the gallery with SIGTERM under a message box, and works it with random input for that long.
# SKINS chooses among 0 1 2. Needs xvfb, openbox, xdotool and imagemagick.
set -u
gallery=$1 pictures=$2 seconds=${3:-0} work=$(mktemp -d) failures=0
trap 'kill $(jobs -p) 2> /dev/null; wait; rm -rf "$work"' EXIT
pages=$(cat "$(dirname "$0")"/pages/*.cpp | grep -c CPageEntry)

Xvfb -displayfd 5 -screen 0 1280x800x24 -nolisten tcp 5> "$work/display" 2> /dev/null &
until [ -s "$work/display" ]; do sleep 0.1; done
export DISPLAY=:$(cat "$work/display") HOME=$work
echo leak:libdbus-1.so > "$work/leaks"  # SDL's connection to the desktop bus loses one block
export LSAN_OPTIONS=suppressions=$work/leaks
mkdir -p "$work/Documents/Presets" && touch "$work"/Documents/{monday.zip,tuesday.zip,notes.txt}
# No bindings, so that random keys and clicks do not reach the window manager's menus and desktops.
echo '<openbox_config xmlns="http://openbox.org/3.4/rc"><mouse><context name="Client"><mousebind button="Left" action="Press"><action name="Focus"/></mousebind></context></mouse><keyboard/></openbox_config>' > "$work/rc.xml"
openbox --config-file "$work/rc.xml" 2> /dev/null &
sleep 0.5

start() { "$gallery" "$@" >> "$work/log" & pid=$!; xdotool search --sync --onlyvisible --name '^Gallery$' windowactivate --sync mousemove 50 730; sleep 0.3; }
stop() { kill $pid; if wait $pid; then echo "ok      $1"; else echo "FAILED  $1"; failures=$((failures + 1)); fi; }
picture() { sleep 0.5; import -window root -crop 1000x720+40+20 +repage "$pictures/gallery-$1.png"; }
tab() { xdotool mousemove $((60 + (2 * $1 + 1) * 480 / pages)) $((skin == 2 ? 50 : 82)) click 1 mousemove 50 730; }
press() { xdotool mousemove $((130 + $1 * 158)) $(((skin == 2 ? 110 : 140) + $2 * 60)) click 1 sleep 0.2 mousemove 50 730; }  # column, row

for skin in ${SKINS-0 1 2}; do
    start skin=$skin
    for ((page = 0; page < pages; ++page)); do
        tab $page; picture skin$skin-page$page
    done
    for dialog in question:1:0 password:3:0 panel:4:0 long:5:0 file:1:1 text:0:2 touch:1:2; do
        IFS=: read -r name column row <<< "$dialog"
        press "$column" "$row"; picture skin$skin-$name
        xdotool key Escape sleep 0.3
    done
    press 1 0; xdotool key Escape sleep 0.3 keydown Return sleep 1.5 keyup Return sleep 0.3 key Escape sleep 0.3
    press 0 0; picture skin$skin-error
    xdotool search --onlyvisible --name '^Error$' > /dev/null || { echo "FAILED  no message box"; failures=$((failures + 1)); }
    stop "skin $skin ends on SIGTERM with a message box open"
    if grep -aq 'box: 6' "$work/log"; then echo "FAILED  a held Return opens a question and says Yes"; failures=$((failures + 1)); fi
    ((skin == 0)) || continue
    start
    xdotool mousemove 300 35 click 3 sleep 0.4 mousemove 330 69 click 1 sleep 0.4 mousemove 500 300 sleep 0.1 mousemove 640 400 sleep 0.2 click 1 sleep 0.2 mousemove 600 300 sleep 0.2
    place=$(xdotool search --onlyvisible --name '^Gallery$' getwindowgeometry)
    stop 'ends after "Move" of the window menu'
    [[ $place == *'Position: 140,40 '* ]] || { echo "FAILED  which moves the window with the cursor until the next click"; failures=$((failures + 1)); }
done

((seconds > 0)) || exit $failures
keys=(F2 F2 F3 Tab Return Escape Escape space Left Right Up Down Home End Next Prior BackSpace Delete a Z odiaeresis
    ctrl+a ctrl+c ctrl+x ctrl+v ctrl+z shift+Left shift+End)
start; acts=0 end=$((SECONDS + seconds))
while ((SECONDS < end)) && kill -0 $pid; do
    batch=(mouseup 1 key Escape mousemove $((60 + RANDOM % 880)) $((RANDOM % 2 ? 56 : 82)) click --delay 0 1)  # a tab
    for _ in {1..20}; do
        move=(mousemove $((60 + RANDOM % 960)) $((70 + RANDOM % 600)))
        case $((RANDOM % 10)) in
            0 | 1) batch+=(key --delay 0 "${keys[RANDOM % ${#keys[@]}]}" mouseup 1) ;;
            2) batch+=("${move[@]}" mousedown 1) ;;
            3) batch+=("${move[@]}" mouseup 1) ;;
            4) batch+=(click --delay 0 $((3 + RANDOM % 3))) ;;
            5) batch+=(click --repeat 2 --delay 60 1) ;;
            6) batch+=(mousemove $((60 + RANDOM % 960)) $((110 + RANDOM % 170)) click --delay 0 1) ;;
            *) batch+=("${move[@]}" click --delay 0 1) ;;
        esac
        batch+=(sleep 0.01)
    done
    xdotool "${batch[@]}"; acts=$((acts + 20))
done
xdotool mouseup 1
stop "$acts random acts, $(grep -c '^control' "$work/log") notifications from $(grep -o '^control [0-9]*' "$work/log" | sort -u | wc -l) kinds of control"
exit $failures
