#!/bin/bash
# The engine on sound cards that this machine does not have, and what a studio does to them: its clock comes late, changes
# on the air and fails, and the card is pulled out.
#     unshare -nm devtools/sound_card/prove.sh BUILD
# Needs cc, curl and libasound2-dev.
here=$(dirname "$(realpath "$0")") build=$(realpath "$1") pictures=.
. "$here/../page_walk/bench.sh"

cc -shared -fPIC -DPIC -O2 -o "$work/card.so" "$here/card.c" -lasound
mkdir "$work/card"
cat > "$work/alsa.conf" <<CONF
pcm_type.card.lib "$work/card.so"
pcm.studio { type card folder "$work/card" }
pcm.stereo { type card folder "$work/card" format "S24_3LE" channels 2 }
pcm.double { type card folder "$work/card" period 1024 periods 2 }
CONF
export ALSA_CONFIG_PATH=/usr/share/alsa/alsa.conf:$work/alsa.conf

start_on() {  # CARD
    "$build/src/corvex/Corvex" run "ini_base=$work/engine/$1" "device=Card ($1)" "lock_name=${work##*/}" >> "$work/engine.log" 2>&1 &
}
shows() { curl -s http://127.0.0.1:7380/status | grep -q "Sound Device: Card ([a-z]*)$1"; }
find_engine() { pgrep -f "lock_name=${work##*/}"; }  # it may have started itself anew
stop_engine() { kill $(find_engine); while find_engine > /dev/null; do sleep 0.1; done; }

for card in stereo double; do
    start_on $card
    check "plays on the card \"$card\"" eventually shows ', 192000 Hz'
    stop_engine
done
echo 0 > "$work/card/clock"
start_on studio
check 'waits for the clock' eventually shows ': Error - .*no clock'
echo 48000 > "$work/card/clock"
check 'starts with it' eventually shows ', 48000 Hz'
for hz in 192000 48000 192000 176400; do
    echo $hz > "$work/card/clock"
    check "follows it to $hz Hz" eventually shows ", $hz Hz"
done
touch "$work/card/pulled"
check 'tells that the card is gone' eventually shows ': Not found'
rm "$work/card/pulled"
check 'plays on when it is back' eventually shows ', 176400 Hz'
stop_engine
exit $failures
