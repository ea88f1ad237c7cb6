#!/usr/bin/env python3
"""Tells the pilot and the programme in a composite that run.sh has recorded. Exit status 1: one of them is missing.

    on_air.py COMPOSITE.wav
"""
import cmath
import math
import sys

FULL_MODULATION = 8126464  # of 24 bits
PILOT_HZ = 19000


def last_second(path):
    with open(path, "rb") as file:
        data = file.read()
    rate = int.from_bytes(data[(form := data.index(b"fmt ")) + 12:form + 16], "little")
    data = data[data.index(b"data") + 8:].rstrip(b"\0")  # the engine falls silent before it stops recording
    end = len(data) // 3 * 3
    if end < 3 * rate:
        sys.exit(f"{path} is shorter than a second.")
    return [int.from_bytes(data[at:at + 3], "little", signed=True) / FULL_MODULATION for at in range(end - 3 * rate, end, 3)]


def main(path):
    samples = last_second(path)
    turn = -2j * math.pi * PILOT_HZ / len(samples)
    pilot = 2 * abs(sum(sample * cmath.exp(turn * at) for at, sample in enumerate(samples))) / len(samples)
    power = sum(sample * sample for sample in samples) / len(samples)
    programme = math.sqrt(max(power - pilot * pilot / 2, 0))
    print(f"On the air: pilot {100 * pilot:.1f} %, programme {100 * programme:.0f} % (RMS).")
    sys.exit(not (0.08 < pilot < 0.1 and programme > 0.1))


if __name__ == "__main__":
    main(*sys.argv[1:])
