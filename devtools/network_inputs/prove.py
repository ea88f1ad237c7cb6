#!/usr/bin/python3
"""Plays into the network audio inputs of a running engine and checks what its simulated sound device is given.
    prove.py BUILD [programme] [composite] [garbage]
Run it in a network namespace of its own (unshare -rn; ip link set lo up), on a quiet machine or with real-time
priority. Needs numpy. "garbage" is meant for a build with the address sanitizer."""
import contextlib
import pathlib
import random
import re
import struct
import subprocess
import sys
import tempfile
import time
import urllib.parse
import urllib.request

import numpy as np

from senders import *

HOST, STRANGER = "127.0.0.1", "192.0.2.1"  # the second is added to the loopback device for a while
MPX_OUTPUT, HEADPHONES, AUX_OUTPUT = 2, 4, 8
SOFT_END = 256  # frames in which the main input fades out
failures = 0


def check(what, holds):
    global failures
    failures += not holds
    print("ok     " if holds else "FAILED ", what, flush=True)


class Engine:
    def __init__(self, rate, buffer):
        self.home = tempfile.TemporaryDirectory()
        self.folder = pathlib.Path(self.home.name)
        (self.folder / "bench - CfgOpt.ini").write_text("[Inst 1: settings]\nnetwork_inputs=1\n")
        (self.folder / "simulated_audio.ini").write_text(
            f"[Simulated Audio]\nrate={rate}\nbuffer={buffer}\nrecord0={self.folder}/out.wav\n")
        self.process = subprocess.Popen(
            [f"{sys.argv[1]}/src/corvex/Corvex", "run", f"ini_base={self.folder}/bench", "device=Simulated Audio",
             f"lock_name={self.folder.name}"], env={"HOME": self.home.name}, stdout=subprocess.DEVNULL)
        for _ in range(600):
            with contextlib.suppress(OSError):
                self.set("CVX/io/input_silence_time", "Off")
                self.set("CVX/io/input_subsonic", "Off")
                return
            time.sleep(0.2)

    def title(self, path):
        page = urllib.request.urlopen(f"http://{HOST}:7380/parameter/{path}", b"").read().decode("latin-1")
        return re.search("<title>(.*) parameter - ", page)[1]

    def set(self, path, value):
        self.title(f"{path}={urllib.parse.quote(value)}")

    def stop(self):
        """The ten outputs, at 24 bits."""
        self.process.terminate()
        check("the engine ends in order", self.process.wait() == 0)
        data = (self.folder / "out.wav").read_bytes()
        data = np.frombuffer(data[data.index(b"data") + 8:], np.uint8).reshape(-1, 10, 3)
        return lambda c: data[:, c, :2] @ [1, 256] + 65536 * data[:, c, 2].view(np.int8).astype(int)


def noise(seed, frames):
    return np.random.default_rng(seed).integers(-8000, 8000, (frames, 2))


def holds(heard, sent):
    return heard.astype("<i4").tobytes().find(sent.astype("<i4").tobytes()) >= 0


def as_sent(monitor):
    """Undoes a monitor output's low-pass, ten one-pole stages that are never quite open, and rounds to 16 bits:
    the input stage adds noise in the lowest of the 24."""
    share = 0.75 * (4 / 3)**(63 / 64) - 2**-18
    for _ in range(10):
        monitor = (monitor[1:] - (1 - share) * monitor[:-1]) / share
    return np.round(monitor / 256)


def play_kwl(port, frames, source=""):
    sender = KwlSender(HOST, port, source)
    sender.control(7, 2, 1)  # paused until a reserve is there
    for start in range(0, len(frames), 4000):
        sender.audio(frames[start:start + 4000].flatten().tolist())
        if start == 200000:
            sender.control(7, 2, 0)
    return sender


def play_tamberlink(engine, name, port, rate, channels, seconds):
    """A tone of 1 kHz. Of each 50 datagrams one is dropped and resent on request, two are swapped, one is doubled."""
    sender, frames = TamberlinkSender(HOST, port, rate), rate // 200
    tone = np.round(8192 * np.sin(np.arange(frames) * 2 * np.pi * 1000 / rate)).astype(int).tolist()
    start, count = time.monotonic(), 200 * seconds
    for slot in range(count + 100):  # the last ones in order, while the status catches up
        time.sleep(max(0, start + slot / 200 - time.monotonic()))
        mishaps = {20: [], 30: [slot + 1], 31: [slot - 1], 40: [slot, slot]} if slot < count else {}
        for number in mishaps.get(slot % 50, [slot]):
            sender.send(sender.datagram(number, [tone] * channels))
        dropped = slot - (slot - 20) % 50
        if (RESEND_REQUEST, dropped % 2**16, dropped % 2**16) in list(sender.answers()):
            sender.send(sender.datagram(dropped, [tone] * channels, magic=RESENT_AUDIO))
    shown = engine.title(f"CVX/tamberlink/status_2__{name}")
    sent = f"Late: {count // 50}  Resent: {count // 50}  Discarded: 0  Lost: 0"
    check(f"Tamberlink {name} counts {shown}", shown == sent)


def check_tone(what, heard, rate, seconds):
    """In the last seconds in which the tone is heard; a lost datagram would leave a residue near its level."""
    end = np.flatnonzero(abs(heard) > 1 << 20)[-1] - rate // 4
    tone = heard[end - seconds * rate:end]
    level = 20 * np.log10(np.sqrt(2 * np.mean(tone**2.0)) / (8192 * 256))
    residue = tone[2:] + tone[:-2] - 2 * np.cos(2 * np.pi * 1000 / rate) * tone[1:-1]
    step = 20 * np.log10(abs(residue).max() / (8192 * 256))
    check(f"{what}: level {level:+.2f} dB, largest step {step:.0f} dB", abs(level) < 0.1 and step < -55)


def prove_protocol(engine):
    for port, name, rate in ((6900, "CVX Main In", 48000), (6910, "CVX Aux 1", 48000), (6911, "CVX Aux 2", 48000),
                             (6950, "MPX Input 1", 192000), (6951, "MPX Input 2", 192000)):
        sender = KwlSender(HOST, port)
        sender.send(KWL_DESCRIBE)
        check(f"{name} describes itself", [sender.receive() for _ in range(4)] == [
            (KWL_HOST, struct.pack("<64s15i", name.encode(), 2, 0, *(512, 512, 2048, 1536, 8192, 65536) * 2, rate)),
            (KWL_CHANNEL, struct.pack("<2i32x", 0, 0)), (KWL_CHANNEL, struct.pack("<2i32x", 1, 0)),
            (KWL_CONTROL, struct.pack("<5i", 7, 7, 0, 0, 0))])
    sender.control(0, 4800)
    check("an empty FIFO asks for a quarter", sender.receive() == (KWL_CONTROL, struct.pack("<5i", 1, 524286, 0, 0, 0)))
    check("a keep-alive comes", sender.receive() == (KWL_CONTROL, struct.pack("<5i", 9, 0, 0, 0, 0)))

    if subprocess.run(["ip", "address", "add", STRANGER, "dev", "lo"]).returncode != 0:
        return check("a stranger's address can be set up", False)
    for is_listed in (False, True):
        with contextlib.suppress(ConnectionError):
            answer, sender = None, KwlSender(HOST, 6900, STRANGER)
            sender.send(KWL_DESCRIBE)
            answer = sender.receive()
        poller = TamberlinkSender(HOST, 6800, 48000, STRANGER)
        poller.send(struct.pack("<I", POLL))
        for number in range(60):
            poller.send(poller.datagram(number, [[0] * 480] * 2))
            time.sleep(0.01)
        seen = (answer is not None, (PRESENCE,) in list(poller.answers()),
                STRANGER in engine.title("CVX/tamberlink/status_3__main"))
        check("once listed he is heard" if is_listed else "a stranger is refused", seen == (is_listed,) * 3)
        engine.set("Sys/system_config/http_whitelist_1", STRANGER)
    subprocess.run(["ip", "address", "del", STRANGER + "/32", "dev", "lo"])
    time.sleep(1)


def prove_programme():
    engine = Engine(48000, 1024)
    prove_protocol(engine)
    engine.set("CVX/hp/headphone_volume", "100")
    engine.set("CVX/hp/fwk_audio_sel", "input")
    engine.set("CVX/aux/fwk_audio_sel", "aux_1")
    main, aux = noise(1, 480000), noise(2, 480000)
    with play_kwl(6900, main).socket, play_kwl(6910, aux).socket:
        time.sleep(12)
    engine.set("CVX/tamberlink/liverecv_bufsize_main", "70")
    play_tamberlink(engine, "main", 6800, 48000, 2, 20)
    output = engine.stop()
    for side in (0, 1):
        check(f"KWL main, side {side}, bit for bit once it has faded in",
              holds(as_sent(output(HEADPHONES + side)), main[8192:-SOFT_END, side]))
        check(f"KWL aux 1, side {side}, bit for bit", holds(as_sent(output(AUX_OUTPUT + side)), aux[:, side]))
    check_tone("Tamberlink main", output(HEADPHONES), 48000, 15)


def prove_composite():
    engine = Engine(192000, 4096)
    engine.set("CVX/io/mpx_in2_source", "Network")
    engine.set("CVX/io/mpx_out_select", "mpx_in2")
    time.sleep(1)
    composite = noise(3, 1920000)
    with play_kwl(6951, composite).socket:
        time.sleep(12)
    engine.set("CVX/io/mpx_out_select", "mpx3")
    engine.set("CVX/tamberlink/liverecv_bufsize_mpx3", "57")
    play_tamberlink(engine, "mpx3", 6852, 192000, 1, 20)
    output = engine.stop()(MPX_OUTPUT)
    check("KWL composite, all 24 bits", holds(output, composite[:, 0] * 512))
    check_tone("Tamberlink MPX3", output, 192000, 15)


def damage(message, dice):
    message = bytearray(message)
    for _ in range(dice.randrange(4)):
        message[dice.randrange(min(len(message), 24))] = dice.choice([0, 1, 127, 128, 255, dice.randrange(256)])
    return bytes(message[:dice.randrange(len(message))] if dice.random() < 0.1 else message)


def kwl_garbage(dice):
    word = lambda: dice.choice([0, 1, 2, 6, -1, 512, 65536, 2**31 - 1, -2**31, dice.randrange(-9999, 9999)])
    count = dice.choice([1, 7, 64, 4000])
    blocks = [struct.pack("<hbb", 4 + 2 * count, channel, 0) + dice.randbytes(2 * count) for channel in (0, 1)]
    blocks += [struct.pack("<hbb", 8 + count // 2, 1, 1) + dice.randbytes(4 + count // 2)]
    message_id, payload = dice.choice([
        (KWL_AUDIO, struct.pack("<i", 8 * count) + dice.randbytes(8 * count)), (KWL_NAME, dice.randbytes(256)),
        (KWL_MULTICHANNEL, struct.pack("<hb", count, 3) + b"".join(dice.sample(blocks, 3))), (KWL_DESCRIBE, b"?"),
        (KWL_CONTROL, struct.pack("<5i", 7, dice.randrange(8), word(), word(), 0)),
        (KWL_CONTROL, struct.pack("<5i", dice.randrange(3), word(), word(), word(), word()))])
    return message_id, damage(payload, dice)


def prove_garbage(seconds=60):
    engine, dice, messages, datagrams = Engine(192000, 8192), random.Random(1), 0, 0
    engine.set("CVX/io/mpx_in1_source", "Network")
    engine.set("CVX/io/input_gain_db", "12")
    end = time.monotonic() + seconds
    while time.monotonic() < end and engine.process.poll() is None:
        with contextlib.suppress(OSError):
            kwl = KwlSender(HOST, dice.choice([6900, 6910, 6950]))
            for _ in range(300):
                kwl.send(*kwl_garbage(dice))
                messages += 1
            kwl.socket.sendall(dice.randbytes(dice.choice([0, 9, 70000])))
        name, port = dice.choice([("main", 6800), ("aux1", 6810), ("mpx3", 6852)])
        engine.set(f"CVX/tamberlink/liverecv_packet_buffers_{name}", str(dice.choice([0, 1, 2, 10, 50])))
        engine.set(f"CVX/tamberlink/liverecv_gain__{name}", str(dice.choice([100, 132])))
        sender = TamberlinkSender(HOST, port, 1000 * dice.choice([1, 11, 48, 192, 255]))
        count = dice.choice([1, 2, 6, 8])
        channels = [[dice.choice([-32768, 32767]) for _ in range(dice.choice([1, 48, 2030 // count]))]] * count
        number, scales = dice.randrange(65536), [dice.choice([256, 65535])] * count
        for _ in range(300):
            number += dice.choice([1] * 20 + [0, -1, 2, 9, -11, 100])
            datagram = sender.datagram(number, channels, scales, dice.choice([AUDIO, RESENT_AUDIO]))
            sender.send(damage(datagram, dice) if dice.random() < 0.02 else datagram)
            datagrams += 1
            time.sleep(0.0003)
    check(f"it answers after {messages} messages and {datagrams} datagrams", bool(engine.title("CVX/io/input_source")))
    engine.stop()


if len(sys.argv) < 2:
    sys.exit(__doc__)
if subprocess.check_output(["ip", "route"]):
    sys.exit("Run it in a network namespace of its own.")
for trial in sys.argv[2:] or ["programme", "composite", "garbage"]:
    globals()["prove_" + trial]()
sys.exit(failures)
