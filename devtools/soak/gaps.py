#!/usr/bin/env python3
"""Tells each gap in the composite of an engine on the air, and whether the machine itself is to blame.

    gaps.py FOLDER STALLS SECONDS

FOLDER has the engine's logs, STALLS is what stalls.c writes. A gap is explained when the machine stood still for longer
than the engine bears: for a dropout what the sound device held at that time, for a late block what the stereo generator
has in hand. On a machine that stands still all the time any gap would meet a stall; how likely that was stands at the
end. Exit status 1: a gap is not explained. Those of the first seconds, while the engine is still starting, don't count.
"""
import re
import sys
import time
import urllib.request
from datetime import datetime
from pathlib import Path

PAGE = "http://127.0.0.1:7380/status"
KINDS = ("Late", "Dropouts")
GENERATOR_BEARS_MS = 33  # of its 43 ms for a block; unless its latency was raised
UNSEEN_MS = 5  # stalls.c looks every 5 ms, and counts from when it was due
POLL_S = 0.2
SHOWN_LATE_S = 0.4  # a gap stands on the page at the latest
LOG_FLUSH_S = 11
START_S = 5


def read_state():
    """ "OK", "Late (1), Dropouts (2)", or why there is no composite."""
    try:
        page = urllib.request.urlopen(PAGE, timeout=10).read().decode("latin-1")
    except OSError:
        return "no answer"
    return re.search(r"Composite: ([^<]*)", page)[1]


def watch(seconds):
    """(begin, end, kind) of each gap: it began and was counted between these times."""
    gaps, before, known, end = [], time.time(), {}, time.monotonic() + seconds
    last_state = "Off"  # as at the start
    while time.monotonic() < end:
        time.sleep(POLL_S)
        state, now = read_state(), time.time()
        counts = {kind: int(count) for kind, count in re.findall(r"(\w+) \((\d+)\)", state) if kind in KINDS}
        for kind, count in counts.items():
            gaps += [(before - SHOWN_LATE_S, now, kind)] * (count - known.get(kind, 0))
        if not counts and state not in ("OK", last_state):
            gaps.append((before, now, state))
        before, known, last_state = now, known | counts, state
    return gaps


def read_depths(folder):
    """(time, milliseconds by which the device's thread may be late) from each start or change on."""
    depths, rate = [], 1
    for log in sorted(Path(folder).glob("log/ASIO logs/*.txt")):
        day = re.search(r"\d{4}-\d\d-\d\d", log.name)[0]
        for line in log.read_text("latin-1").splitlines():
            if match := re.search(r"sampleRate=(\d+)", line):
                rate = int(match[1])
            if match := re.match(r"(\S+) .*ASIOGetLatencies \(input: \d+, output: (\d+)\)", line):
                depths.append((datetime.fromisoformat(f"{day} {match[1]}").timestamp(), 1000 * int(match[2]) / rate))
    return depths


def chance(stalls, bears_ms, seconds):
    """That a gap at any time would be explained."""
    covered, until = 0, 0
    for woke in sorted(woke for woke, late_ms in stalls if late_ms > bears_ms):
        covered += POLL_S + SHOWN_LATE_S - max(until - woke, 0)
        until = woke + POLL_S + SHOWN_LATE_S
    return min(covered / seconds, 1)


def main(folder, stalls_file, seconds):
    begin = time.time()
    gaps = watch(float(seconds))
    time.sleep(LOG_FLUSH_S)
    depths = read_depths(folder)
    stalls = [tuple(map(float, line.split()))[::2] for line in Path(stalls_file).read_text().splitlines()]
    unexplained = 0
    for start, end, kind in gaps:
        depth_ms = next((depth for since, depth in reversed(depths) if since < start), 0)
        bears_ms = {"Late": GENERATOR_BEARS_MS, "Dropouts": depth_ms}.get(kind, float("inf"))
        stall_ms = max((late_ms for woke, late_ms in stalls if start < woke < end), default=-UNSEEN_MS) + UNSEEN_MS
        verdict = "" if stall_ms > bears_ms else ", at the start" if end < begin + START_S else ", NOT EXPLAINED"
        unexplained += verdict == ", NOT EXPLAINED"
        print(f"{datetime.fromtimestamp(end):%T} {kind}: the machine stood still for up to {stall_ms:.0f} ms, "
              f"the engine bears {bears_ms:.0f} ms{verdict}")
    longest_ms = max((late_ms for _, late_ms in stalls), default=0)
    print(f"{len(gaps)} gaps in {float(seconds) / 60:.0f} minutes, {unexplained} of them not explained by the machine, "
          f"which stood still {len(stalls)} times, at most for {longest_ms:.0f} ms. By chance a gap meets a stall of more "
          f"than {GENERATOR_BEARS_MS} ms in {100 * chance(stalls, GENERATOR_BEARS_MS, float(seconds)):.1f} % of the time.")
    sys.exit(unexplained > 0)


if __name__ == "__main__":
    main(*sys.argv[1:])
