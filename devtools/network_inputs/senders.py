#!/usr/bin/python3
"""Senders for the engine's network audio inputs: KWL over TCP, Tamberlink over UDP. They share no code with the
receivers. Import them for a trial, or play a tone:  senders.py kwl|tamberlink HOST PORT [RATE [CHANNELS [SECONDS]]]"""
import math
import socket
import struct
import sys
import time

KWL_AUDIO, KWL_NAME, KWL_MULTICHANNEL, KWL_CONTROL = range(73001, 73005)
KWL_HOST, KWL_CHANNEL, KWL_DESCRIBE, KWL_STATISTICS = range(73005, 73009)
AUDIO, RESENT_AUDIO, POLL, PRESENCE, RESEND_REQUEST = range(0x52776901, 0x52776906)


def pack_samples(samples):
    return struct.pack(f"<{len(samples)}h", *samples)


class KwlSender:
    def __init__(self, host, port, source=""):
        self.socket = socket.create_connection((host, port), timeout=10, source_address=(source, 0))

    def send(self, message_id, payload=b""):
        self.socket.sendall(struct.pack("<hHI", 8 + len(payload), 0, message_id) + payload)

    def audio(self, interleaved):
        self.send(KWL_AUDIO, struct.pack("<i", 2 * len(interleaved)) + pack_samples(interleaved))

    def control(self, kind, a=0, b=0, c=0, d=0):
        self.send(KWL_CONTROL, struct.pack("<5i", kind, a, b, c, d))

    def receive(self):
        """The next message as (id, payload), or None when the host has hung up."""
        header = self._read(8)
        if not header:
            return None
        length, _, message_id = struct.unpack("<hHI", header)
        return message_id, self._read(length - 8)

    def _read(self, size):
        data = b""
        while len(data) < size and (more := self.socket.recv(size - len(data))):
            data += more
        return data


class TamberlinkSender:
    def __init__(self, host, port, rate, source=""):
        self.socket = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
        self.socket.bind((source, 0))
        self.socket.setblocking(False)
        self.address = (host, port)
        self.rate_code = rate // 1000

    def datagram(self, number, channels, scales=None, magic=AUDIO):
        """Datagram NUMBER of a stream; CHANNELS holds a list of samples for each channel."""
        count, frames = len(channels), len(channels[0])
        header = struct.pack("<IIBBHHBB", magic, number * frames % 2**32, 2, count, frames, number % 2**16,
                             self.rate_code, 16 + 2 * count)
        return header + struct.pack(f"<{count}H", *(scales or [256] * count)) + b"".join(map(pack_samples, channels))

    def send(self, datagram):
        self.socket.sendto(datagram, self.address)

    def answers(self):
        """What came back so far: (PRESENCE,) and (RESEND_REQUEST, first, last)."""
        try:
            while data := self.socket.recv(64):
                yield struct.unpack("<I" if len(data) == 4 else "<IHH", data)
        except BlockingIOError:
            return


def play_tone(kind, host, port, rate=48000, channels=2, seconds=60):
    frames = 480
    sender = KwlSender(host, port) if kind == "kwl" else TamberlinkSender(host, port, rate)
    start = time.monotonic() - (0.5 if kind == "kwl" else 0)  # KWL keeps no reserve unless the sender runs ahead
    for number in range(seconds * rate // frames):
        tone = [round(8192 * math.sin(2 * math.pi * 1000 * (number * frames + i) / rate)) for i in range(frames)]
        time.sleep(max(0, start + number * frames / rate - time.monotonic()))
        if kind == "kwl":
            sender.audio([sample for sample in tone for _ in range(2)])
        else:
            sender.send(sender.datagram(number, [tone] * channels))


if __name__ == "__main__":
    if len(sys.argv) < 4:
        sys.exit(__doc__)
    play_tone(*sys.argv[1:3], *map(int, sys.argv[3:]))
