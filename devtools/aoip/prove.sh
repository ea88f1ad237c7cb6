#!/bin/bash
# Audio over IP against real peers: two engines in network namespaces of their own, GStreamer, ffmpeg and ptp4l on the
# bridge between them. Prints what they show, to be read by a person.
#     unshare -Urnm devtools/aoip/prove.sh build/dev [seconds of the long run]
# Needs iproute2, curl, python3, ffmpeg, tshark, gstreamer1.0-tools with its base and good plug-ins, and ptp4l ($PTP4L).
build=$(realpath "$1") seconds=${2:-600}
. "$(dirname "$0")/network.sh"

start_master 11 10
start_master 12 20
start_engine 2 'clock_error_ppm=100'
start_engine 3 'clock_error_ppm=-50'
gst-launch-1.0 -q audiotestsrc is-live=true freq=1000 volume=0.25 samplesperbuffer=48 ! audioconvert \
    ! audio/x-raw,format=S24BE,rate=48000,channels=2 ! rtpL24pay pt=96 min-ptime=1000000 max-ptime=1000000 \
    ! udpsink host=239.192.0.21 port=5004 multicast-iface=br0 & gstreamer=$!
fifo=${FIFO:-49}  # 2^(n/10) ms
put 2 sx/sx_clockmode=2 sx/sx_in1_fifo_buf=$fifo sx/sx_in1_take=21 io/input_source=2 \
    sx/{mpx1_out,mpx1_dec_out,aux_out}_buf=$fifo sx/mpx1_out_take=1 sx/mpx1_dec_out_take=2 \
    sx/aux_out_sendsize=48 sx/aux_out_take=3
put 3 sx/sx_mpx_in1_fifo_buf=$fifo sx/sx_mpx_in1_take=1 io/mpx_in1_source=2 io/mpx_out_select=mpx_in1 \
    rds/rds_enable=2
put 2 rds/rds_enable=1 rds/rds_ps=OVER_IP

cpu_ms() { for t in /proc/"$1"/task/*; do grep -qE "$2" "$t/comm" && cat "$t/schedstat"; done | awk '{ns += $1} END {printf "%d", ns / 1e6}'; }
show_input() { show 2 sx_in1_ch_status{,0,1,2,3,4}; }
show_clock() { show 2 sx_clock_status sx_clock_source_{0,1}; }
sleep 25
step "all streams"
show_clock
show_input
show 2 {aux_out,mpx1_dec_out,mpx1_out}_ch_status{,0}
show 3 sx_mpx_in1_ch_status{,0} io/status_mpx_in1 rds/rds_cur_ps

step "ffmpeg plays the decoded output from its SDP"
web 2 'sx/mpx1_dec_out_current_sdp?get' > out.sdp
timeout 30 ffmpeg -hide_banner -protocol_whitelist file,udp,rtp -i out.sdp -t 10 -af volumedetect -y out.wav 2>&1 |
    grep -E 'Stream #0:0: Audio|_volume|missed'

step "tshark: streams; then DSCP, TTL and checksum (1 is good); then PTP message types"
tshark -Q -i v2 -a duration:5 -w out.pcap 2> /dev/null
decode=(tshark -r out.pcap -o ip.check_checksum:TRUE -d udp.port==5004,rtp)
"${decode[@]}" -q -z rtp,streams 2> /dev/null
"${decode[@]}" -Y 'rtp && ip.src==10.9.0.2 && ip.id==rtp.seq' -T fields -e ip.dst -e ip.dsfield.dscp -e ip.ttl \
    -e ip.checksum.status 2> /dev/null | sort | uniq -c
"${decode[@]}" -Y ptp -T fields -e ip.src -e ip.dst -e ptp.v2.messagetype 2> /dev/null | sort | uniq -c

step "RTP time stamps less the master's time at their capture, in ms: least, median, most"
"${decode[@]}" -T fields -E separator=, -e frame.time_epoch -e ip.dst -e rtp.timestamp -e ptp.v2.messagetype \
    -e ptp.v2.fu.preciseorigintimestamp.seconds -e ptp.v2.fu.preciseorigintimestamp.nanoseconds 2> /dev/null | python3 -c '
import collections, statistics, sys
offsets, packets = [], collections.defaultdict(list)
for time, group, stamp, kind, seconds, nanoseconds in (line.strip().split(",") for line in sys.stdin):
    if kind and int(kind, 16) == 0: sync = float(time)
    if seconds and "sync" in globals(): offsets.append(int(seconds) + int(nanoseconds) / 1e9 - sync)
    if stamp: packets[group].append((float(time), int(stamp)))
offset = statistics.median(offsets)
for group, stamps in packets.items():
    rate = 192000 if group.startswith("239.200") else 48000
    errors = sorted(((stamp - (time + offset) * rate + 2**31) % 2**32 - 2**31) * 1000 / rate for time, stamp in stamps)
    print(group, *(f"{errors[i]:.2f}" for i in (0, len(errors) // 2, -1)))'

step "$seconds s; processor time in ms"
put 2 sx/{sx_in1,aux_out,mpx1_out}_reset_stats=
put 3 sx/sx_mpx_in1_reset_stats=
threads=(CSxRecv CSxSend) before=()
for name in "${threads[@]}"; do before+=("$(cpu_ms "${engine[2]}" "$name")"); done
peer=$(cpu_ms $gstreamer .)
sleep "$seconds"
for i in "${!threads[@]}"; do echo "${threads[i]}: $(($(cpu_ms "${engine[2]}" "${threads[i]}") - before[i]))"; done
echo "GStreamer: $(($(cpu_ms $gstreamer .) - peer))"
show_input
show 2 {aux_out,mpx1_out}_ch_status{,0,1,2}
show 3 sx_mpx_in1_ch_status{,1,2,3,4}  # a resync clears the counts of overruns and underruns

step "the master dies"
kill "${engine[11]}"
sleep 15
show_clock

step "the cable is pulled, and put back"
ip link set v2 down
sleep 5
show 2 sx_in1_ch_status aux_out_ch_status sx_clock_status
ip link set v2 up
sleep 8
show 2 sx_in1_ch_status aux_out_ch_status sx_clock_status

step "another address"
inside 2 sh -c 'ip addr flush dev eth0; ip addr add 10.9.0.22/24 dev eth0'
sleep 10
show 2 sx_in1_ch_status aux_out_ch_status sx_clock_source_1
show 3 sx_mpx_in1_ch_status
