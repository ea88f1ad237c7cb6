#!/bin/bash
# Shows the agent at work inside the real snmpd: prove.sh path/Mibwright.so
# Run it in a network namespace of its own, with snmpd, snmptrapd and the snmp tools on the PATH.
set -u
here=$(dirname "$(realpath "$0")")
work=$(mktemp -d)
trap 'kill $(jobs -p) $(cat "$work/pid" 2>/dev/null) 2>/dev/null; rm -rf "$work"' EXIT
cp "$1" "$work/Mibwright.so" && cd "$work" || exit 1
export MIBS= SNMP_PERSISTENT_DIR=$work/state
root=1.3.6.1.4.1.8072.9999.9999

cat > Mibwright.xml <<END
<global><oid>$root.1</oid><trap_oid>$root.2</trap_oid></global>
<item><humanpath>/preset</humanpath><type>string</type><oid>10</oid></item>
<item><humanpath>/silence</humanpath><oid>2</oid><trap><value>1</value><id>5</id></trap></item>
<item><internal>software_link</internal><oid>20</oid><trap><value>1</value></trap></item>
<item><internal>heartbeat</internal><trap><value>0</value><id>9</id></trap></item>
END
cat > snmpd.conf <<END
agentaddress 127.0.0.1:1161
rwcommunity proof 127.0.0.1 .$root
trap2sink 127.0.0.1:1162 proof
dlmod mibwright $work/Mibwright.so
END
echo "disableAuthorization yes" > snmptrapd.conf

ask() { echo "-- $*"; "$1" -v2c -c proof -On -t 5 127.0.0.1:1161 "${@:2}" 2>&1; }
start_engine() { python3 "$here/engine.py" "$@" 2>/dev/null & engine=$!; sleep 3; }

snmptrapd -f -C -c snmptrapd.conf -On -F '%v\n' -Lf traps.log 127.0.0.1:1162 &
snmpd -C -c "$work/snmpd.conf" -I -smux -Lf "$work/snmpd.log" -p "$work/pid"
sleep 3
echo "== No engine"; ask snmpwalk .1; ask snmpget $root.1.2.0
echo "== Engine"; start_engine
ask snmpwalk .1; ask snmpbulkwalk $root; ask snmpget $root.1.2.0 $root.1.3 $root.1.10; ask snmpset $root.1.2 i 0
sleep 29
echo "== Engine killed after one heartbeat"; kill -9 $engine; sleep 2; ask snmpwalk .1
echo "== Engine back"; start_engine; ask snmpwalk .1
echo "== Traps"; cut -f2- traps.log
echo "== Settings read again"; kill -HUP "$(cat pid)"; kill $engine; sleep 2; start_engine; ask snmpwalk .1
echo "== Flood"; kill $engine; sleep 1; grep VmRSS "/proc/$(cat pid)/status"
start_engine flood; ask snmpwalk .1; sleep 10; ask snmpwalk .1; grep VmRSS "/proc/$(cat pid)/status"
echo "== Stop"; pid=$(cat pid); kill "$pid"; sleep 3; grep State "/proc/$pid/status" 2>/dev/null
grep -v '^Connection from' snmpd.log
