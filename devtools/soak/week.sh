#!/bin/bash
# A week at a station in MINUTES: the calendar runs fast, and the sound device without a clock, as fast as the machine
# computes. 26 dayparts change the preset. Five minutes in, the 32-bit tick count wraps.
#     unshare -nm devtools/soak/week.sh BUILD [MINUTES]
# Needs root, bc, cc, curl, and python3 with numpy.
here=$(dirname "$(realpath "$0")")
if [ -z "${IS_NEAR_WRAP:-}" ]; then
    IS_NEAR_WRAP=1 exec unshare -Tf --monotonic $((2 ** 32 / 1000 - 300 - $(cut -d. -f1 /proc/uptime))) "$0" "$@"
fi
build=$(realpath "$1") minutes=${2:-40} pictures=.
. "$here/../page_walk/bench.sh"

start=$(($(date +%s) / 3600)) presets=(Loud Standard Gentle Talk) letters=({A..Z})
due() { date -d "@$(((start + 6 * $1 + 3) * 3600))" "+$2"; }
{
    echo "[CVX: Sched]"
    for i in "${!letters[@]}"; do
        event=${letters[i]}
        echo "evt_${event}_enable=1"$'\n'"evt_${event}_time=$((10#$(due $i %H) * 60))"
        echo "event_${event}_action_sel=gpi_CVX_proc_preset"$'\n'"event_${event}_state=${presets[i % 4]}"
        for day in {0..6}; do echo "evt_${event}_day_$day=$((day == $(due $i %w)))"; done
    done
} > "$work/engine/bench - Processing.ini"
cc -shared -fPIC -o "$work/calendar.so" "$here/calendar.c" -lm
hour_s=$(bc <<< "scale=3; $minutes * 60 / 168")
LD_PRELOAD=$work/calendar.so HOUR_S=$hour_s FREE_RUN=1 RECORD=$work/composite.wav start_engine
python3 "$here/peaks.py" "$work/composite.wav" > "$work/peaks" &

memory() { awk '/VmRSS/ { printf "%.1f", $2 / 1024 }' "/proc/$engine/status"; }
count() { ls "/proc/$engine/$1" | wc -l; }
SECONDS=0 fired=0
while ((SECONDS < minutes * 60)) && kill -0 $engine; do
    sleep 1
    last=$(value CVX/Sched/event_last)
    [ "$last" != "${before:-None}" ] || continue
    before=$last
    python3 "$here/../remote_client/remote_client.py" 127.0.0.1 list > "$work/values"  # so that the day has a line in its log
    echo "$last, due $(due $fired '%F %R'): $(sed -n "s/.*c1.presetname = //p" "$work/values"), $(memory) MB, $(count task) threads," \
        "$(count fd) descriptors; $(tail -n 1 "$work/peaks")"
    [ "${last%% *}" = "${letters[fired++]}" ] || check "event ${letters[fired - 1]} is next" false
done
check "every daypart has come once" [ $fired = 26 ]
kill $engine
check "the engine stops in good order" wait $engine
check "each day has its log" [ "$(ls "$work/engine/log/Event logs" | wc -l)" = 8 ]
[ -z "${KEEP:-}" ] || cp -r "$work" "$KEEP"
exit $failures
