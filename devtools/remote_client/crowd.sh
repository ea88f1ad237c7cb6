#!/bin/bash
# Does a crowd of remote clients disturb the audio? Lets the clients drag one slider of an engine, and shows the
# composite's status before and after: "OK", or the counts of late blocks and dropouts.
#     unshare -n devtools/remote_client/crowd.sh BUILD [CLIENTS] [SECONDS]
# Needs root, for the priority that the engine has as a service.
build=$1 pictures=.
. "$(dirname "$0")/../page_walk/bench.sh"
client() { python3 "$(dirname "$0")/remote_client.py" 127.0.0.1 "$@"; }
status() { client list | sed -n 's/.*status_composite = //p'; }

printf '[Inst 1: settings]\nremote_max_clients=100\n' > "$work/engine/bench - CfgOpt.ini"
start_engine
sleep 5
echo "Before: $(status)"
client drag /i0/c0/clip_demodulated_peaks "${2:-64}" "${3:-60}"
sleep 2
after=$(status)
echo "After: $after"
[ "$after" = OK ]
