#!/bin/bash
# A day at a station, pressed into MINUTES: everything is switched on, peers die and return, and garbage arrives at every
# open port. Five minutes in, the 32-bit tick count wraps. A line a minute shows whether anything grows, and the verdict
# names each gap in the composite that the machine itself doesn't explain.
#     unshare -nm devtools/soak/day.sh BUILD [MINUTES] [FARVIEWS]
# Needs root, for the priority that the engine has as a service, and what page_walk/bench.sh needs, python3 with numpy,
# ffmpeg, GStreamer, and snmpd with its tools on the PATH.
here=$(dirname "$(realpath "$0")")
if [ -z "${IS_NEAR_WRAP:-}" ]; then
    IS_NEAR_WRAP=1 exec unshare -Tf --monotonic $((2 ** 32 / 1000 - 300 - $(cut -d. -f1 /proc/uptime))) "$0" "$@"
fi
build=$(realpath "$1") minutes=${2:-60} farviews=${3:-4} pictures=${PICTURES:-.}
export TMPDIR=/dev/shm  # the simulated device records on its own thread, and a disk may keep it waiting
. "$here/../page_walk/bench.sh"
ip link add br0 type bridge mcast_snooping 0
ip link add name near type veth peer name far
ip link set near master br0
ip addr add 10.9.0.1/24 dev br0
for link in br0 near far; do ip link set $link up; done
ip route add default dev br0

put() { for setting in "$@"; do value "$setting" > /dev/null; done; }
again() {  # SECONDS_ALIVE SECONDS_DEAD COMMAND...
    trap 'kill $(jobs -p) 2> /dev/null; exit' TERM
    while true; do
        timeout -s KILL "$1" "${@:3}" &> /dev/null & wait $! 2> /dev/null
        sleep "$2" & wait $!
    done
}

printf '[Inst 1: settings]\naudio_over_ip=1\nnetwork_inputs=1\nudp_port=1\n' > "$work/engine/bench - CfgOpt.ini"
{
    echo "[CVX: Sched]"
    minute=$((10#$(date +%H) * 60 + 10#$(date +%M))) presets=(Loud Standard Loud Talk)
    for event in {A..Z}; do
        minute=$((minute + 2))
        echo "evt_${event}_enable=1"$'\n'"evt_${event}_time=$((minute % 1440))"
        echo "event_${event}_action_sel=gpi_CVX_proc_preset"$'\n'"event_${event}_state=${presets[minute / 2 % 4]}"
        printf "evt_${event}_day_%d=1\n" {0..6}
    done
} > "$work/engine/bench - Processing.ini"
start_display 1600x1000
start_engine
python3 "$here/../remote_client/remote_client.py" 127.0.0.1:7301 set ftp_password soak-soak > /dev/null
kill $engine && wait $engine
RECORD=$work/composite.wav start_engine
python3 "$here/peaks.py" "$work/composite.wav" > "$work/peaks" &
cc -O2 -o "$work/stalls" "$here/stalls.c"
"$work/stalls" 5 > "$work/machine" &
python3 "$here/gaps.py" "$work/engine" "$work/machine" $((minutes * 60)) > "$work/gaps" & gaps=$!
renice -n 10 $$ > /dev/null  # the peers, which a station has on other machines

put CVX/proc/presetname=Loud CVX/rds/{rds_enable=1,uecp_port_dec_0=4001,uecp_on_0=1,uecp_port_dec_1=4002,uecp_on_1=2}
put CVX/io/strm_recv_{url=http://127.0.0.1:8000/,enable=1} CVX/io/strm_recv_{url_s2=http://127.0.0.1:8001/,enable_s2=2}
put CVX/sx/{sx_in1_take=21,mpx1_out_take=1,aux_out_take=3} Sys/system_config/{snmp_enable=1,http_whitelist_0=10.9.0.1}
snmp_file=$work/engine/drive_d/snmp/etc/snmp/snmpd.conf
eventually grep -qs authtrapenable "$snmp_file"
printf 'includeFile %s\ndlmod mibwright %s\n' "$snmp_file" "$build/src/snmp/Mibwright.so" > "$work/snmpd.conf"
ffmpeg -v quiet -i "$work/demo.wav" "$work/demo.mp3"

export SNMP_PERSISTENT_DIR=$work/snmp MIBS=
again 200 10 snmpd -f -C -c "$work/snmpd.conf" -I -smux,mteTrigger,mteTriggerConf 127.0.0.1:1161 &
for port in 8000 8001; do
    again $((port * 40 - 319900)) 20 ffmpeg -nostdin -re -stream_loop -1 -i "$work/demo.mp3" -c copy -content_type audio/mpeg \
        -f mp3 -listen 1 -chunked_post 0 http://127.0.0.1:$port/ &
done
again 170 10 gst-launch-1.0 -q audiotestsrc is-live=true volume=0.25 samplesperbuffer=240 ! audioconvert \
    ! audio/x-raw,format=S24BE,rate=48000,channels=2 ! rtpL24pay pt=96 min-ptime=5000000 max-ptime=5000000 \
    ! udpsink host=239.192.0.21 port=5004 multicast-iface=br0 &
again 50 5 python3 "$here/../remote_client/listen.py" 127.0.0.1 mpx_output lossy 100 &
again 70 5 python3 "$here/../remote_client/listen.py" 127.0.0.1 input lossless 100 &
guis=() farview=(setpriv --inh-caps=-sys_nice --bounding-set=-sys_nice "$build/src/farview/Farview" host=127.0.0.1 retry)
for ((i = 0; i < farviews; ++i)); do
    if ((i == 1)); then
        again 240 5 "${farview[@]}" &
    else
        "${farview[@]}" &>> "$work/gui.log" & guis+=($!)
    fi
done
python3 "$here/pests.py" $engine soak-soak "$work/demo.mp3" &

community=$(value Sys/system_config/snmp_community_ro1)
memory() { awk '/VmRSS/ { printf "%.1f", $2 / 1024 }' "/proc/$1/status"; }
count() { ls "/proc/$engine/$1" | wc -l; }
text() { sed -n "s|.*$1 = ||p" "$work/values" | head -1; }
SECONDS=0
while ((SECONDS < minutes * 60)); do
    sleep $((60 - SECONDS % 60))
    kill -0 $engine || break
    items=$(snmpwalk -v2c -c "$community" 127.0.0.1:1161 1.3.6.1.4.1.8072.9999.9999 2> /dev/null | wc -l)
    python3 "$here/../remote_client/remote_client.py" 127.0.0.1 list > "$work/values"
    echo "$((SECONDS / 60)): $(memory $engine) MB, $(count task) threads, $(count fd) descriptors; Farview $(memory "${guis[0]:-$$}") MB;" \
        "$items SNMP items; $(text c1/presetname); PS $(value CVX/rds/rds_cur_ps); $(value CVX/io/status_input);" \
        "$(text status_composite) and $(wc -l < "$work/machine") stalls of the machine; $(tail -n 1 "$work/peaks")"
done
check "no gap that the machine doesn't explain" wait $gaps
cat "$work/gaps"
grep silent "$work/peaks"
picture day
check "the engine and the Farviews are still running" kill -0 $engine "${guis[@]}"
kill $engine
check "the engine stops in good order" wait $engine
[ -z "${KEEP:-}" ] || cp -r "$work" "$KEEP"
exit $failures
