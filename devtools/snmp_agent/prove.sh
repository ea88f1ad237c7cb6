#!/bin/bash
# The engine, its agent inside the real snmpd, and a real trap receiver: prove.sh [build/dev]
# Needs snmpd, snmptrapd and the snmp tools on the PATH. Takes two minutes.
here=$(dirname "$(realpath "$0")")
build=$(realpath "${1:-build/dev}") pictures=.
. "$here/../page_walk/bench.sh"
export MIBS=CORVEX-MIB MIBDIRS=$work/mibs SNMP_PERSISTENT_DIR=$work/state
root=1.3.6.1.4.1.8072.9999.9999

setting() { value "Sys/system_config/$1"; }
ask() { "$1" -v2c -c "$word" -OQs -t 5 127.0.0.1:1161 "${@:2}" 2>&1; }
reads() { [ "$(ask snmpget -Ov "$1")" = "$2" ]; }
traps() { grep -c "$1" "$work/traps.log"; }
has_trap() { grep -q "$1" "$work/traps.log"; }
page_has() { curl -s "http://127.0.0.1:7380$1" | grep -q "$2"; }
fails() { ! "$@"; }
memory() { awk '/VmRSS/ { print $2 }' "/proc/$snmpd/status"; }

start_engine
mkdir -p "$work/mibs" "$work/state/cert_indexes"
curl -s http://127.0.0.1:7380/Corvex-MIB.txt > "$work/mibs/CORVEX-MIB.txt"
# Debian does not ship the standard's own modules.
echo "SNMPv2-SMI DEFINITIONS ::= BEGIN enterprises OBJECT IDENTIFIER ::= { iso 3 6 1 4 1 } END" > "$work/mibs/SNMPv2-SMI.txt"
echo 'SNMP-FRAMEWORK-MIB DEFINITIONS ::= BEGIN
SnmpAdminString ::= TEXTUAL-CONVENTION DISPLAY-HINT "255t" STATUS current DESCRIPTION "" SYNTAX OCTET STRING (SIZE (0..255))
END' > "$work/mibs/SNMP-FRAMEWORK-MIB.txt"
check "the MIB is read without a warning" [ "$(snmptranslate -Pw -On -IR corvexInputSilence 2>&1)" = ".$root.1.11" ]

word=$(setting snmp_community_ro1)
for pair in snmp_trapdest_v1_1=127.0.0.1:1162 snmp_trapdest_v2_1=127.0.0.1:1162 snmp_trapcomm_v2_1=second \
    snmp_community_rw1=writer snmp_syslocation=Tower%203 snmp_enable=1; do setting $pair > /dev/null; done
own=$work/engine/drive_d/snmp/etc/snmp/snmpd.conf
eventually grep -qs authtrapenable "$own"
printf 'includeFile %s\ndlmod mibwright %s\n' "$own" "$build/src/snmp/Mibwright.so" > "$work/snmpd.conf"
echo "disableAuthorization yes" > "$work/snmptrapd.conf"
snmptrapd -f -C -c "$work/snmptrapd.conf" -OQs -F '%P %q %v\n' -Lf "$work/traps.log" 127.0.0.1:1162 &
snmpd -f -C -c "$work/snmpd.conf" -I -smux,mteTrigger,mteTriggerConf -Lf "$work/snmpd.log" 127.0.0.1:1161 &
snmpd=$!

check "the agent connects" eventually reads corvexEngineLink.0 up
check "snmpd has no word against our file" fails grep -i "$own" "$work/snmpd.log"
ask snmpwalk $root | tee "$work/walk"
check "a walk gives every item once, in order" [ "$(grep -v 'No more' "$work/walk" | cut -d. -f1)" = \
    "$(awk '$2 == "OBJECT-TYPE" { print $1 }' "$work/mibs/CORVEX-MIB.txt")" ]
check "and of the rest only the system group" [ -z "$(ask snmpwalk -On .1 | grep -v "^.$root\.\|^.1.3.6.1.2.1.1\.")" ]
check "location" reads .1.3.6.1.2.1.1.6.0 '"Tower 3"'
check "a set is refused" grep notWritable <(word=writer ask snmpset $root.1.11.0 i 1)
value CVX/proc/presetname=Loud > /dev/null
check "a preset is seen" eventually reads corvexProcessingPreset.0 Loud

echo "== Silence"
for pair in input_silence_time=5 input_source=MPX%20Input%201; do value CVX/io/$pair > /dev/null; done
check "v2c trap" eventually has_trap 'v2c.*corvexInputSilenceAlarm.*corvexInputSilence.0 = alarm'
check "v1 trap" eventually has_trap 'v1.*corvexInputSilenceAlarm corvexInputSilence.0 = alarm'
check "red line on the status page" page_has /status 'FFA0A0[^<]*>Input Silence'
value CVX/io/input_source=0 > /dev/null
check "cleared" eventually reads corvexInputSilence.0 clear
curl -s -d '' http://127.0.0.1:7380/snmp/test_mode=1 http://127.0.0.1:7380/snmp/test_traps/CVX/io/alarm_mpx_output=1 > /dev/null
check "test trap" eventually has_trap corvexMpxOutputMissingAlarm
curl -s -d '' http://127.0.0.1:7380/snmp/test_mode=0 > /dev/null
check "heartbeat" eventually has_trap corvexHeartbeatBeat

echo "== Engine killed"
until grep -qs snmp_enable=1 "$work/engine/bench - Processing.ini"; do sleep 1; done  # or it comes back without SNMP
kill -9 $engine
check "noticed" eventually reads corvexEngineLink.0 lost
sleep 5
check "with one trap" [ "$(traps 'v2c.*corvexEngineLinkLost')" = 1 ]
check "its values are gone" [ "$(ask snmpwalk $root | grep -vc 'No more')" = 3 ]
start_engine
check "its return is noticed" eventually reads corvexEngineLink.0 up
check "with a trap" eventually eval '[ "$(traps "v2c.*corvexEngineLinkUp")" = 2 ]'
for _ in {1..5}; do kill -HUP $snmpd; sleep 2; done
check "settings read again" eventually reads corvexInputSilence.0 clear

echo "== Hostile engine"
kill $engine; wait $engine
before=$(memory)
python3 "$here/hostile_engine.py" & sleep 20
check "snmpd still answers" reads .1.3.6.1.2.1.1.6.0 '"Tower 3"'
check "and has grown by less than 30 MB ($before -> $(memory) kB)" [ $(($(memory) - before)) -lt 30000 ]
kill $snmpd
check "snmpd stops in order" wait $snmpd
[ -z "${KEEP:-}" ] || cp "$work"/*.log "$KEEP"
exit $failures
