#!/usr/bin/env python3
"""Watches the composite in a recording that grows, and gives the disk back what it has seen. Needs numpy.

    peaks.py COMPOSITE.wav [LIMIT]

A line a minute: the highest peak of that minute and of all, in % modulation, between the samples too. Each second with a
peak above LIMIT % (100.2) gets a line of its own, and so does each in which even the pilot was missing.
"""
import subprocess
import sys
import time

import numpy

FULL_MODULATION = 8126464  # of 24 bits
PAGE = 4096
TAPS = 32
PIECES = 600  # of a second: shorter than the shortest gap
OFFSETS = numpy.arange(TAPS) - TAPS // 2 + 1
BETWEEN = [(numpy.sinc(OFFSETS - shift) * numpy.kaiser(TAPS, 7)).astype("f4") for shift in (0.25, 0.5, 0.75)]


def true_peak(samples):
    rows = [samples, *(numpy.convolve(samples, taps, "valid") for taps in BETWEEN)]
    return 100 * max(numpy.abs(row).max() for row in rows) / FULL_MODULATION


def silent_ms(samples):
    pieces = numpy.abs(samples[TAPS:]).reshape(PIECES, -1).max(1)
    return 1000 * numpy.count_nonzero(pieces < 0.02 * FULL_MODULATION) / PIECES


def seconds_of(path):
    with open(path, "rb") as file:
        while (at := (header := file.read(PAGE)).find(b"data")) < 0:
            time.sleep(0.5)
            file.seek(0)
        rate = int.from_bytes(header[(form := header.find(b"fmt ")) + 12:form + 16], "little")
        file.seek(at + 8)
        kept, given_back = numpy.zeros(TAPS, "f4"), PAGE
        while True:
            parts, missing = [], 3 * rate
            while missing:
                parts.append(file.read(missing))
                missing -= len(parts[-1])
                if not parts[-1]:
                    time.sleep(0.5)
            words = numpy.zeros((rate, 4), numpy.uint8)
            words[:, 1:] = numpy.frombuffer(b"".join(parts), numpy.uint8).reshape(rate, 3)
            samples = words.view("<i4")[:, 0].astype("f4") / 256
            yield numpy.concatenate([kept, samples])
            kept = samples[-TAPS:]
            if (seen := file.tell() // PAGE * PAGE) > given_back + 5 * 3 * rate:
                # The engine's audio thread waits meanwhile: little at a time, and nobody may interrupt it.
                subprocess.run(["chrt", "-f", "60", "fallocate", "-p", "-o", str(given_back), "-l", str(seen - given_back), path],
                               check=True)
                given_back = seen


def main(path, limit="100.2"):
    minute = highest = 0
    for second, samples in enumerate(seconds_of(path), 1):
        peak = true_peak(samples)
        minute, highest = max(minute, peak), max(highest, peak)
        if peak > float(limit):
            print(f"{time.strftime('%T')} second {second}: {peak:.2f} %", flush=True)
        if second > 1 and (silence := silent_ms(samples)):
            print(f"{time.strftime('%T')} second {second}: silent for {silence:.0f} ms", flush=True)
        if second % 60 == 0:
            print(f"{time.strftime('%T')} minute {second // 60}: {minute:.2f} %, of all {highest:.2f} %", flush=True)
            minute = 0


if __name__ == "__main__":
    main(*sys.argv[1:])
