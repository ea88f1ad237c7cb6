#!/usr/bin/env bash
# What does monitoring audio cost, and does it disturb the air? Starts an engine of its own, on port 7300, and lets
# nobody, one client and a crowd listen to the composite in both formats. Run it on a quiet machine.
#     listeners.sh ENGINE PROGRAMME.wav [CLIENTS] [SECONDS]
set -euo pipefail
! (: </dev/tcp/127.0.0.1/7300) 2>/dev/null || { echo "An engine is running here already."; exit 1; }
here=$(dirname "$0") clients=${3:-16} seconds=${4:-60}
status() { python3 "$here/remote_client.py" 127.0.0.1 list | sed -n 's/.*status_composite = //p'; }

# Of the threads that encode and that send, in ticks of 10 ms. Threads that have ended are no longer counted.
link_ticks() { cat /proc/"$engine"/task/*/stat | awk '/AudioSrv|ClientThr/ { sub(/.*\) /, ""); ticks += $12 + $13 } END { print ticks + 0 }'; }
measure() {
    "$@" &
    local listener=$!
    sleep 4
    local before=$(link_ticks)
    sleep "$seconds"
    local after=$(link_ticks)
    wait $listener
    echo "$after $before $seconds" | awk '{ printf "    %.1f %% of a core\n", ($1 - $2) / $3 }'
}

home=$(mktemp -d)
printf '[Inst 1: settings]\nremote_max_clients=100\n' >"$home/crowd - CfgOpt.ini"
ln -s "$(realpath "$2")" "$home/programme"
printf '[Simulated Audio]\nin0=programme:0\nin1=programme:1\n' >"$home/simulated_audio.ini"
"$1" run "ini_base=$home/crowd" 'device=Simulated Audio' lock_name=crowd >/dev/null 2>&1 &
engine=$!
trap 'kill $engine; wait; rm -r "$home"' EXIT
sleep 5
echo "Before: $(status)"
measure echo "Nobody listens"
for count in 1 "$clients"; do
    for format in lossless lossy; do
        measure python3 "$here/listen.py" 127.0.0.1 mpx_output $format $((seconds + 6)) "$count"
    done
done
after=$(status)
echo "After: $after"
[ "$after" = OK ]
