#!/bin/bash
# An hour on the air with default settings, and a verdict: each gap in the composite, and whether the machine itself stood
# still for so long that no sound card would have borne it. day.sh does the same with everything switched on.
#     unshare -nm devtools/soak/hour.sh BUILD [MINUTES]
# Needs root, for the priority that the engine has as a service; cc, curl, and python3 with numpy.
here=$(dirname "$(realpath "$0")") build=$(realpath "$1") minutes=${2:-60} pictures=.
export TMPDIR=/dev/shm  # the simulated device records on its own thread, and a disk may keep it waiting
. "$here/../page_walk/bench.sh"

cc -O2 -o "$work/stalls" "$here/stalls.c"
"$work/stalls" 5 > "$work/machine" &
RECORD=$work/composite.wav start_engine
python3 "$here/peaks.py" "$work/composite.wav" > "$work/peaks" &
check "no gap that the machine doesn't explain" python3 "$here/gaps.py" "$work/engine" "$work/machine" $((minutes * 60))
grep silent "$work/peaks"
tail -n 1 "$work/peaks"
kill $engine
check "the engine stops in good order" wait $engine
exit $failures
