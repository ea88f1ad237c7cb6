#!/bin/bash
# services.sh BUILD PICTURE_FOLDER: fetches the logs, makes and restores a backup and uploads software with Farview's
# buttons. Needs the target update_package, and unzip. The package bears a key that no engine has, so nothing installs.
set -u
build=$1 pictures=$2
. "$(dirname "$0")/bench.sh"

answer() { eventually find_window "$1" > /dev/null && picture "$2" && xdotool key Return sleep 0.5; }  # TITLE PICTURE
pick() { eventually find_window "$1" > /dev/null && sleep 0.5 && xdotool type --delay 20 "$2" && xdotool key Return; }
is_zip() { unzip -tq "$work/$1" &> /dev/null; }
is_logged() { grep -rqF "$1" "$work/engine/log"; }
gain_is() { [ "$(value CVX/io/input_gain_db)" = "$1" ]; }

printf '[Inst 1: settings]\nupdate_from_gui=1\n' > "$work/engine/bench - CfgOpt.ini"
mkdir "$work/engine/dump" && head -c 3M /dev/urandom > "$work/engine/dump/panel_crash.dmp"  # goes into backups
start_display
start_engine
start_gui
sleep 1

click 233 396 && sleep 1 && click 640 700
pick "Download Logs" logs.zip
check "the logs arrive" eventually is_zip logs.zip

gain=$(value CVX/io/input_gain_db)
click 445 477 && sleep 1 && click 320 565
pick "file for Backup" studio
check "the backup arrives" eventually is_zip studio.zip
check "it has some megabytes, for its owner's eyes only" test -n "$(find "$work/studio.zip" -size +2M -perm 600)"
picture backed-up

head -c 100000 "$work/studio.zip" > "$work/cut.zip"
click 320 645 && pick "file for Restore" cut && answer "Restore Configuration" restore-question
check "half an archive is refused" eventually is_logged "Backup refused"
picture refused

value CVX/io/input_gain_db=-6 > /dev/null
check "a setting has changed" eval '! gain_is "$gain"'
click 320 645 && pick "file for Restore" studio && answer "Restore Configuration" restore-question
check "the restore brings it back" eventually gain_is "$gain"
answer "Connection Lost" restarted
sleep 2
check "the GUI connects again" wait_for_window

"$build/devtools/update_package/update_package" keys "$work/stranger"
"$build/devtools/update_package/update_package" pack "$work/stranger.key" "$work/studio.zip" "$work/new.pak"
cp "$work/studio.zip" "$work/wrong.pak"
click 620 477 && sleep 1 && click 640 605 && pick "software update" wrong
check "what is no package stays here" answer "Software Update Error" no-package
click 640 605 && pick "software update" new && picture uploading
check "the engine has checked the package" eventually is_logged "Software update: "
picture uploaded
exit $failures
