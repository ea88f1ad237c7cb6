#!/bin/bash
# What does monitoring audio cost, and does it disturb the air? Lets nobody, one client and a crowd listen to the composite
# of an engine in both formats. Run it on a quiet machine.
#     unshare -n devtools/remote_client/listeners.sh BUILD PROGRAMME.wav [CLIENTS] [SECONDS]
# Needs root, for the priority that the engine has as a service.
here=$(dirname "$0") build=$1 clients=${3:-16} seconds=${4:-60} pictures=.
. "$here/../page_walk/bench.sh"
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

printf '[Inst 1: settings]\nremote_max_clients=100\n' > "$work/engine/bench - CfgOpt.ini"
PROGRAMME=$(realpath "$2") start_engine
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
