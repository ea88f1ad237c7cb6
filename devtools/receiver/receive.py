#!/usr/bin/python3
"""Receives a composite that run.sh has recorded, as a radio would: modulates a carrier with it, and lets GNU Radio's
stereo receiver make left and right of it again.

    ./run.sh test.wav --record composite.wav --seconds 60
    devtools/receiver/receive.py composite.wav received.wav

Debian package gnuradio. Prints the levels of both channels, second by second with --levels.
"""
import sys
import wave

import numpy as np
from gnuradio import analog, blocks, filter, gr
from gnuradio.filter import firdes

RATE = 192000
RADIO_RATE = 2 * RATE
DEVIATION = 75000
FULL_MODULATION = 8126464  # of 2^23
AUDIO_RATE = 48000


def read_composite(path):
    data = open(path, "rb").read()
    data = np.frombuffer(data[data.index(b"data") + 8:], np.uint8)
    data = data[:data.size // 3 * 3].reshape(-1, 3).astype(np.int32)
    samples = (data[:, 0] | data[:, 1] << 8 | data[:, 2] << 16) << 8 >> 8
    return (samples / FULL_MODULATION).astype(np.float32)


def receive(composite, emphasis):
    top = gr.top_block()
    source = blocks.vector_source_f(composite.tolist())
    faster = filter.interp_fir_filter_fff(2, firdes.low_pass(2, RADIO_RATE, 95e3, 2e3))
    modulator = analog.frequency_modulator_fc(2 * np.pi * DEVIATION / RADIO_RATE)
    receiver = analog.wfm_rcv_pll(RADIO_RATE, RADIO_RATE // AUDIO_RATE, emphasis)
    left, right = blocks.vector_sink_f(), blocks.vector_sink_f()
    top.connect(source, faster, modulator, receiver)
    top.connect((receiver, 0), left)
    top.connect((receiver, 1), right)
    top.run()
    return np.array([left.data(), right.data()])


def main():
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    audio = receive(read_composite(sys.argv[1]), 50e-6)
    with wave.open(sys.argv[2], "wb") as file:
        file.setparams((2, 2, AUDIO_RATE, 0, "NONE", ""))
        file.writeframes((np.clip(audio.T, -1, 1) * 32767).astype("<i2").tobytes())
    length = AUDIO_RATE if "--levels" in sys.argv else audio.shape[1]
    for start in range(0, audio.shape[1] - length + 1, length):
        levels = 20 * np.log10(audio[:, start:start + length].std(axis=1) + 1e-9)
        print(f"{start // AUDIO_RATE:4} s  left {levels[0]:6.1f} dB  right {levels[1]:6.1f} dB")


if __name__ == "__main__":
    main()
