# Sourced by the proofs of audio over IP: a bridge at 10.9.0.1, and hosts 10.9.0.NUMBER on it, each in a network namespace
# of its own. Set $build first. $WRAPPER is a command that engines are started through.
work=${WORK:-$(mktemp -d)}
[ -z "$(ip route)" ] || { echo "Run it in a network namespace of its own."; exit 1; }
trap 'kill $(jobs -p) 2> /dev/null; wait; [ -n "${WORK:-}" ] || rm -rf "$work"' EXIT
export HOME=$work XDG_DATA_HOME=$work/data
cd "$work" || exit
ip link set lo up
ip link add br0 type bridge mcast_snooping 0
ip addr add 10.9.0.1/24 dev br0
ip link set br0 up
ip route add 224.0.0.0/4 dev br0

declare -A holder engine
inside() { nsenter -t "${holder[$1]}" -n "${@:2}"; }
add_host() {  # NUMBER
    unshare -n sleep infinity & holder[$1]=$!
    sleep 0.3
    ip link add "v$1" type veth peer name eth0 netns "${holder[$1]}"
    ip link set "v$1" master br0 up
    inside "$1" sh -c "ip link set lo up; ip addr add 10.9.0.$1/24 dev eth0; ip link set eth0 up"
}
web() { inside "$1" curl -s -d '' "http://127.0.0.1:7380/parameter/CVX/$2"; }
put() { for setting in "${@:2}"; do web "$1" "$setting" > /dev/null; done; }
show() {  # HOST KEYS...
    for key in "${@:2}"; do
        web "$1" "$([[ $key = */* ]] || echo sx/)$key" | LC_ALL=C sed -n 's/.*"<\/b><br><br><b>\([^<]*\).*/    \1/p' | iconv -f cp1252
    done
}
start_engine() {  # NUMBER SETTINGS_OF_THE_CARD
    add_host "$1"
    mkdir -p "e$1"
    printf "[Simulated Audio]\n$2\n" > "e$1/simulated_audio.ini"
    printf '[Inst 1: settings]\naudio_over_ip=1\n' > "e$1/e - CfgOpt.ini"
    nsenter -t "${holder[$1]}" -n ${WRAPPER:-} "$build/src/corvex/Corvex" run "ini_base=$work/e$1/e" 'device=Simulated Audio' \
        "lock_name=aoip$1" > "e$1.log" 2>&1 & engine[$1]=$!
    for _ in {1..300}; do web "$1" sx/sx_clockmode > /dev/null && break; sleep 0.1; done
}
start_master() {  # NUMBER PRIORITY
    add_host "$1"
    nsenter -t "${holder[$1]}" -n "${PTP4L:-ptp4l}" -4 -S -i eth0 --logSyncInterval=-3 --logAnnounceInterval=-2 \
        --free_running=1 --hybrid_e2e=1 --priority1="$2" --uds_address="$work/u$1" -q & engine[$1]=$!
}
step() { echo "--- $(date +%T) $*"; }
