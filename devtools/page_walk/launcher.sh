#!/bin/bash
# launcher.sh BUILD_FOLDER PICTURE_FOLDER: installs Farview into an empty home, adds an engine in its launcher and
# connects, follows links, and removes it again. Needs xdg-utils and desktop-file-utils beyond what bench.sh does.
build=$(realpath "$1") pictures=$2
. "$(dirname "$0")/bench.sh"
start_display
printf '[Inst 1: settings]\nremote_ask_local=1\n' > "$work/engine/bench - CfgOpt.ini"  # this machine needs the password too
start_engine
value Sys/system_config/security_password=pw@x > /dev/null
value CVX/rds/rds_enable=1 > /dev/null
installed=$XDG_DATA_HOME/Farview/Farview
mkdir "$HOME/Desktop"

start_launcher() {
    "$installed" & gui=$!
    eventually find_window '^Farview$' > /dev/null && window=$(find_window '^Farview$' | tail -1)
    xdotool windowactivate --sync "$window"
}
fill() { click 170 160; for text; do xdotool type "$text"; xdotool key Tab; done; }  # Clear, then comment, host, password
anybody_shows() { xdotool search --onlyvisible --name "$1" > /dev/null; }
close_window() { xdotool search --onlyvisible --name "$1" windowactivate --sync; xdotool key alt+F4 sleep 0.5; }

curl -so "$work/Farview.exe" http://127.0.0.1:7380/Farview.exe && chmod +x "$work/Farview.exe"
check 'the download installs itself without a display' env -u DISPLAY "$work/Farview.exe" silent
check 'its desktop entry is valid' desktop-file-validate "$XDG_DATA_HOME/applications/Farview.desktop"

start_launcher
click 690 160; click 690 205  # Local Mouse
fill 'Hilltop 98.5' 127.0.0.1 wrong; click 235 160  # Add
xdotool key Return sleep 1; picture launcher-wrong-password
xdotool key Escape sleep 0.3 key Tab key Tab key Tab type pw@x; click 290 160  # Update
click 60 160  # Connect
check 'the right password opens the window' wait_for_window
sleep 3; picture launcher-session
close_window '^Corvex - '
check 'the launcher comes back' eventually anybody_shows '^Farview$'
picture launcher-list
check 'it installs over the running copy' "$work/Farview.exe" install silent

first=$gui firstWindow=$(find_window '^Farview$' | tail -1)
xdotool windowmove "$firstWindow" 0 0; start_launcher; xdotool windowmove "$window" 500 240
secondWindow=$window
for round in 1 2 3; do
    for window in $firstWindow $secondWindow; do
        xdotool windowactivate --sync "$window"; fill "Round $round" "tx-$window" Hilltop; click 235 160
    done
done
picture launcher-two
kill $first $gui; wait $first $gui
"$installed" "dump=$work/list.ini" & gui=$!
eventually test -s "$work/list.ini"; kill $gui; wait $gui
check 'two launchers lose nothing' test "$(grep -ac '^Host=' "$work/list.ini")" = 7
check 'no password is stored in the clear' bash -c "! grep -qaE 'pw@x|=Hilltop.?$' '$work/list.ini'"

xdg-open 'farview://pw%40x@127.0.0.1:7300/?stream=lossy' &
check 'a link connects' eventually anybody_shows '^Corvex - '
gui=$(xdotool search --onlyvisible --name '^Corvex - ' getwindowpid)
check 'its password is not among the arguments' bash -c "! grep -qa 'pw%40x' /proc/$gui/cmdline"
close_window '^Corvex - '
echo precious > "$work/victim"
for link in "pw%40x@127.0.0.1%20ini_file=$work/victim" "pw%40x@127.0.0.1/?a=\" ini_file=$work/victim \""; do
    xdg-open "farview://$link" &
    eventually anybody_shows '^(Corvex - |Farview URL)'; picture launcher-hostile-link
    close_window '^(Corvex - |Farview URL)'; wait $!
done
check 'hostile links write nothing' test "$(cat "$work/victim")" = precious

"$installed" uninstall silent
check 'it is gone again' test ! -e "$installed" -a -z "$(ls "$HOME/Desktop")$(xdg-mime query default x-scheme-handler/farview)"
exit $failures
