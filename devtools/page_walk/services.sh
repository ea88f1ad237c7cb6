#!/bin/bash
# services.sh BUILD PICTURE_FOLDER: asks for help, sets a password, fetches the logs, makes and restores a backup and
# uploads software with Farview's buttons. Needs the target update_package, and unzip. The package bears a key that no
# engine has, so nothing installs.
set -u
build=$1 pictures=$2
. "$(dirname "$0")/bench.sh"

answer() { eventually find_window "$1" > /dev/null && picture "$2" && xdotool key Return sleep 0.5; }  # TITLE PICTURE
pick() { eventually find_window "$1" > /dev/null && sleep 0.5 && xdotool type --delay 20 "$2" && xdotool key Return; }
is_zip() { unzip -tq "$work/$1" &> /dev/null; }
is_logged() { grep -rqF "$1" "$work/engine/log"; }
gain_is() { [ "$(value CVX/io/input_gain_db)" = "$1" ]; }
explains() { click 1006 60 && click "$1" "$2" && eventually find_window "$3" > /dev/null && picture "$4" && xdotool key Escape sleep 0.5; }
type_into() { click "$1" "$2" && xdotool type --delay 40 "$3" && xdotool key Return sleep 0.5; }
remote() { CORVEX_PASSWORD=$1 python3 -B "$(dirname "$0")/../remote_client/remote_client.py" 127.0.0.1 list 2> /dev/null; }
lets_in() { remote "$1" | grep input_gain_db > /dev/null; }
is_password_readable() {  # the link does carry it, but only to the administrator
    grep -rqF "$password" "$work" ||
        { value Sys/system_config/security_password; unzip -p "$work/studio.zip"; } | grep -aqF "$password"
}
password=tower-of-babel

printf '[Inst 1: settings]\nupdate_from_gui=1\nremote_ask_local=1\n' > "$work/engine/bench - CfgOpt.ini"
mkdir "$work/engine/dump" && head -c 3M /dev/urandom > "$work/engine/dump/panel_crash.dmp"  # goes into backups
start_display
start_engine
FARVIEW_PASSWORD=$password start_gui  # for connecting again, when the engine has one
sleep 1

check "help explains a slider" explains 640 532 '^Input Gain$' help-slider
check "a meter" explains 80 250 '^Local Processor$' help-meter
check "and a tab" explains 970 441 ' - FM$' help-tab

click 157 396 && sleep 1 && click 1157 441 && sleep 1
type_into 250 643 "$password" && type_into 250 721 "$password"
click 960 565 && answer '^Corvex$' password-set
check "the password lets a client in" eventually lets_in "$password"
check "and no other does" eval '! lets_in wrong'

click 84 441 && sleep 1 && click 797 575
pick "Download Logs" logs.zip
check "the logs arrive" eventually is_zip logs.zip

gain=$(value CVX/io/input_gain_db)
click 240 477 && sleep 1 && click 320 565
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
check "the password is in no file, web page or backup" eval '! is_password_readable'

"$build/devtools/update_package/update_package" keys "$work/stranger"
"$build/devtools/update_package/update_package" pack "$work/stranger.key" "$work/studio.zip" "$work/new.pak"
cp "$work/studio.zip" "$work/wrong.pak"
click 392 477 && sleep 1 && click 640 605 && pick "software update" wrong
check "what is no package stays here" answer "Software Update Error" no-package
click 640 605 && pick "software update" new && picture uploading
check "the engine has checked the package" eventually is_logged "Software update: "
picture uploaded
exit $failures
