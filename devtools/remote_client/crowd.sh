#!/usr/bin/env bash
# Does a crowd of remote clients disturb the audio? Starts an engine of its own, on port 7300, lets the clients drag one
# slider and shows the composite's status before and after: "OK", or the counts of late blocks and dropouts.
#     crowd.sh ENGINE [CLIENTS] [SECONDS]
set -euo pipefail
! (: </dev/tcp/127.0.0.1/7300) 2>/dev/null || { echo "An engine is running here already."; exit 1; }
client() { python3 "$(dirname "$0")/remote_client.py" 127.0.0.1 "$@"; }
status() { client list | sed -n 's/.*status_composite = //p'; }

home=$(mktemp -d)
printf '[Inst 1: settings]\nremote_max_clients=100\n' >"$home/crowd - CfgOpt.ini"
printf '[Simulated Audio]\nin0=sine 1000 -12\nin1=sine 1000 -12\n' >"$home/simulated_audio.ini"
"$1" run "ini_base=$home/crowd" 'device=Simulated Audio' lock_name=crowd >/dev/null 2>&1 &
engine=$!
trap 'kill $engine; wait; rm -r "$home"' EXIT
sleep 5
echo "Before: $(status)"
client drag /i0/c0/clip_demodulated_peaks "${2:-64}" "${3:-60}"
sleep 2
after=$(status)
echo "After: $after"
[ "$after" = OK ]
