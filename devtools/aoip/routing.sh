#!/bin/bash
# The routing protocol, advertisements and contacts of two engines, against each other and against routing_peer.py.
# Engine 3 has no right to the ports 80 and 93. Prints what it sees, to be read by a person; some five minutes.
#     unshare -Urnm devtools/aoip/routing.sh build/dev
# Needs iproute2, curl and socat.
build=$(realpath "$1") here=$(dirname "$(realpath "$0")")
. "$here/network.sh"
peer() { python3 "$here/routing_peer.py" 10.9.0.2 10.9.0.1 "$@"; }
say() { printf '%s\n' "${@:3}" | inside "$1" socat - "TCP:127.0.0.1:$2" | tr -d '\r'; }  # HOST PORT LINES...
memory() { grep VmRSS "/proc/${engine[2]}/status"; }
await_name() {  # HOST NAME: milliseconds until input 1 shows the name of its source
    local start=$(date +%s%N)
    for _ in {1..1500}; do show "$1" sx_in1_ch_sourcename | grep -q "$2" && break; sleep 0.02; done
    echo "$((($(date +%s%N) - start) / 1000000)) ms: $(show "$1" sx_in1_ch_sourcename)"
}

start_engine 2 'in0=sine 1000 -12\nin1=sine 1000 -12'
WRAPPER='setpriv --bounding-set -net_bind_service' start_engine 3 ''
sleep 22  # the outputs have given up waiting for a clock
step "ports"
show 2 sxrp_status sxrp_web_status
show 3 sxrp_status sxrp_web_status
grep -rh 'cannot be opened' e3 data

step "each finds the other's source, takes it by a routing command, and hears it"
say 3 9300 'DST 1 ADDR:239.192.0.12 BUFF:150'
say 2 93 'DST 1 ADDR:239.192.0.13 BUFF:150' 'SRC 4 PSNM:"On Air" RTPA:239.192.0.12'
await_name 3 'On Air'
say 3 9300 'SRC 4 PSNM:Standby RTPA:239.192.0.13'
await_name 2 Standby
sleep 3
say 2 93 'MTR SRC 4' 'STAT DST 1'
say 3 9300 'MTR DST 1' 'STAT DST 1'
inside 2 ip maddr show dev eth0 | grep 'inet '

step "a stranger, then a device on the whitelist"
peer stranger
inside 2 curl -s -d '' -o /dev/null 'http://127.0.0.1:7380/parameter/Sys/system_config/http_whitelist_0=10.9.0.1'
peer session advertisements allocation gpio web

step "engine 3 follows the contacts of engine 2"
put 2 GPI/sxgpo_1_a_src=flash_half_hz
say 3 9300 'CFG GPO 2 SRCA:10.9.0.2/1'
sleep 2
{ echo 'ADD GPO 2'; sleep 7; } | inside 3 socat - TCP:127.0.0.1:9300

step "an engine that listens on its own address only, and is given another"
mkdir -p data/corvex/registry
printf '[SOFTWARE\\ZiVudidu]\nsonaplex_multi_ip_corvex=dword:1\nallow_sondex=dword:0\n' > data/corvex/registry/machine
start_engine 4 ''
put 4 sx/aux_out_take=14
say 3 9300 'DST 1 ADDR:239.192.0.14'
inside 4 sh -c 'ip addr flush dev eth0; ip addr add 10.9.0.44/24 dev eth0'
sleep 20
inside 4 ss -Htn state all '( sport = 93 or sport = 80 )'
await_name 3 'Aux Output'

step "5000 sources, then a flood"
memory
peer announce=5000
say 2 93 'DST 1 ADDR:239.192.23.111'
await_name 2 'Studio 4999'
memory
for _ in 1 2 3; do peer flood=20; memory; done
show 3 sx_in1_ch_status

step "the end"
kill "${engine[2]}"
time wait "${engine[2]}"
echo "status $?"
