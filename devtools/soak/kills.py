#!/usr/bin/env python3
"""Kills an engine at random moments while its settings change. What was due to be saved must stay.

    unshare -Urn devtools/soak/kills.py ENGINE [KILLS]
"""
import random
import subprocess
import sys
import tempfile
import time
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent.parent / "remote_client"))
from remote_client import GET, SET, Link

FLUSH_DELAY_S = 3
DUE_S = FLUSH_DELAY_S + 10 + 1  # the engine looks every 10 s whether a save is due; writing takes a moment
TEXTS = ["rds_ps", "snmp_syscontact", "strm_recv_url"]  # one of each core that has a text


def connect(engine, until):
    while time.monotonic() < until:
        assert engine.poll() is None, "the engine has ended"
        try:
            return Link("127.0.0.1")
        except OSError:
            time.sleep(0.05)
    return None


def main(program, kills="100"):
    if subprocess.check_output(["ip", "route"]):
        sys.exit("Run it in a network namespace of its own.")
    subprocess.run(["ip", "link", "set", "lo", "up"], check=True)
    set_at, must_have, oldest_loss_s, losses = [0], 0, 0, 0
    with tempfile.TemporaryDirectory() as home:
        Path(home, "simulated_audio.ini").write_text("[Simulated Audio]\n")
        Path(home, "k - CfgOpt.ini").write_text(f"[Inst 1: settings]\nflush_delay={FLUSH_DELAY_S * 1000}\n")
        for _ in range(int(kills) + 1):
            engine = subprocess.Popen([program, "run", f"ini_base={home}/k", "device=Simulated Audio", "lock_name=kills"],
                                      stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
            during_start = random.random() < 0.15
            link = connect(engine, time.monotonic() + (random.uniform(0, 1) if during_start else 60))
            assert link or during_start, "the engine does not answer"
            if link:
                found = [link.request(GET, key) for key in TEXTS]
                kept = min(int(text) if text.isdigit() else 0 for text in found)
                if kept < must_have:
                    losses += 1
                    print(f"Lost: found {found}, but {must_have} was due", flush=True)
                if kept + 1 < len(set_at):
                    oldest_loss_s = max(oldest_loss_s, killed_at - set_at[kept + 1])
                del set_at[kept + 1:]
                end = time.monotonic() + random.uniform(0, 1.6 * DUE_S)
                while time.monotonic() < end:
                    for key in TEXTS:
                        link.request(SET, key, str(len(set_at)))
                    set_at.append(time.monotonic())
                    time.sleep(0.1)
                killed_at = time.monotonic()
                must_have = max([kept] + [n for n, t in enumerate(set_at) if t < killed_at - DUE_S])
            engine.kill()
            engine.wait()
        print(f"{kills} kills, {losses} losses; the oldest change that was lost had stood {oldest_loss_s:.1f} s")
        print("Files:", *sorted(path.name for path in Path(home).iterdir()), sep="\n    ")
    return losses != 0


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
