#!/usr/bin/env python3
"""What an engine with default settings costs while music plays: start-up, latency, memory, and each thread's load and
wake-ups.

    unshare -nm devtools/soak/speed.py BUILD [FRAMES] [SECONDS]

FRAMES are those of a device block, unless told otherwise the 1024 that a sound card is asked for. The load is processor
time, so that it counts little what else the machine does. As root the audio threads have the priority that they have in
an installed service.
"""
import os
import re
import subprocess
import sys
import tempfile
import time
import urllib.request
from collections import Counter
from contextlib import contextmanager
from pathlib import Path


def thread_uses(pid):
    """Seconds on a processor and wake-ups so far, by thread."""
    uses = {}
    for task in Path(f"/proc/{pid}/task").iterdir():
        seconds = int((task / "schedstat").read_text().split()[0]) / 1e9
        wake_ups = int(re.search(r"\nvoluntary_ctxt_switches:\s+(\d+)", (task / "status").read_text())[1])
        uses[task.name, (task / "comm").read_text().strip()] = seconds, wake_ups
    return uses


def await_sound(recording, engine):
    while not (recording.exists() and any(recording.read_bytes()[4096:])):
        assert engine.poll() is None, "the engine has ended"
        time.sleep(0.01)


@contextmanager
def playing_engine(program, home, environment):
    recording, begin = home / "composite.wav", time.monotonic()
    recording.unlink(missing_ok=True)
    command = [program, "run", f"ini_base={home}/speed", "device=Simulated Audio", f"lock_name={home.name}"]
    engine = subprocess.Popen(command, env=environment, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    try:
        await_sound(recording, engine)
        print(f"start-up: composite after {time.monotonic() - begin:.2f} s", flush=True)
        yield engine.pid
    finally:
        engine.terminate()
        engine.wait()


def measure(pid, seconds):
    time.sleep(15)
    before, begin = thread_uses(pid), time.monotonic()
    time.sleep(seconds)
    after, passed = thread_uses(pid), time.monotonic() - begin
    loads, wake_ups = Counter(), Counter()
    for thread, use in after.items():
        earlier = before.get(thread, (0, 0))
        loads[thread[1]] += (use[0] - earlier[0]) / passed * 100
        wake_ups[thread[1]] += (use[1] - earlier[1]) / passed
    resident_kib = int(re.search(r"VmRSS:\s+(\d+)", Path(f"/proc/{pid}/status").read_text())[1])
    page = urllib.request.urlopen("http://127.0.0.1:7380/status").read().decode("latin-1")
    print("latency:", *re.findall(r"Lat[a-z]*:\s*([\d.]+ ms)", page))
    print(f"memory: {resident_kib / 1024:.0f} MB")
    print(f"load: {loads.total():.1f} % of a core, {wake_ups.total():.0f} wake-ups a second")
    for name, load in loads.most_common(16):
        print(f"{load:6.2f} %  {wake_ups[name]:4.0f}/s  {name}")


def main(build, frames="1024", seconds="60"):
    if subprocess.check_output(["ip", "route"]):
        sys.exit("Run it in a network namespace of its own.")
    subprocess.run(["ip", "link", "set", "lo", "up"], check=True)
    with tempfile.TemporaryDirectory() as folder:
        home, program = Path(folder), f"{build}/src/corvex/Corvex"
        environment = os.environ | {"HOME": folder, "XDG_DATA_HOME": folder}
        subprocess.run([f"{build}/devtools/run_helper/run_helper", "demo", home / "demo.wav"], check=True)
        subprocess.run([program, "-measure_fft_plans"], env=environment, check=True)
        (home / "simulated_audio.ini").write_text(
            f"[Simulated Audio]\nbuffer={frames}\nin0={home}/demo.wav:0\nin1={home}/demo.wav:1\n"
            f"record0={home}/composite.wav\nrecord0_channels=2\nrecord0_seconds=10\n")
        with playing_engine(program, home, environment):
            pass  # the first start writes the settings
        with playing_engine(program, home, environment) as pid:
            measure(pid, float(seconds))


if __name__ == "__main__":
    main(*sys.argv[1:])
