#!/usr/bin/python3
"""Demodulates a composite, a file of rds_stream or a recording of run.sh, with GNU Radio and decodes it with gr-rds.

Debian packages gnuradio and gr-rds. Prints what the decoder found out and the groups a second; a signal without errors
has 11.42, less the first half second. --blocks also prints the bad blocks among every 50, --log every group.
"""
import collections
import os
import sys

import numpy as np
import pmt
import rds
from gnuradio import analog, blocks, digital, filter, gr
from gnuradio.filter import firdes

RATE = 192000
CARRIER = 57000
SYMBOL_RATE = 19000  # 16 samples a bit


class Listener(gr.basic_block):
    """Keeps the messages of the parser, by their kind."""

    def __init__(self):
        gr.basic_block.__init__(self, name="listener", in_sig=None, out_sig=None)
        self.seen = collections.defaultdict(collections.Counter)
        self.message_port_register_in(pmt.intern("in"))
        self.set_msg_handler(pmt.intern("in"), self.take)

    def take(self, message):
        kind = pmt.to_long(pmt.tuple_ref(message, 0))
        text = pmt.symbol_to_string(pmt.tuple_ref(message, 1))
        self.seen[kind][text] += 1


class GroupCounter(gr.basic_block):
    def __init__(self):
        gr.basic_block.__init__(self, name="groups", in_sig=None, out_sig=None)
        self.groups = []
        self.message_port_register_in(pmt.intern("in"))
        self.set_msg_handler(pmt.intern("in"), self.take)

    def take(self, message):
        self.groups.append(bytes(pmt.u8vector_elements(pmt.cdr(message))))


def read_composite(path):
    if not path.endswith(".wav"):
        return np.fromfile(path, np.float32)
    sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "receiver"))
    import receive
    return receive.read_composite(path)


def main(path):
    top = gr.top_block()
    composite = read_composite(path)
    source = blocks.vector_source_f(composite.tolist())
    to_baseband = filter.freq_xlating_fir_filter_fcc(8, firdes.low_pass(25.0, RATE, 3e3, 2e3), CARRIER, RATE)
    resampler = filter.rational_resampler_ccc(interpolation=19, decimation=24, taps=[], fractional_bw=0)
    pulse = firdes.root_raised_cosine(1, SYMBOL_RATE, SYMBOL_RATE / 8, 1.0, 151)
    biphase = [pulse[n] - pulse[n + 8] for n in range(len(pulse) - 8)]
    matched = filter.fir_filter_ccc(1, biphase)
    agc = analog.agc_cc(2e-3, 0.585, 1)
    agc.set_max_gain(1000)
    psk = digital.constellation_bpsk().base()
    sync = digital.symbol_sync_cc(digital.TED_ZERO_CROSSING, 16, 0.01, 1.0, 1.0, 0.1, 1, psk, digital.IR_MMSE_8TAP, 128, [])
    receiver = digital.constellation_receiver_cb(psk, 2 * np.pi / 100, -0.002, 0.002)
    differential = digital.diff_decoder_bb(2)
    decoder = rds.decoder("--blocks" in sys.argv, False)
    parser = rds.parser("--log" in sys.argv, False, 0)
    listener, counter = Listener(), GroupCounter()
    top.connect(source, to_baseband, resampler, matched, agc, sync, receiver, differential, decoder)
    top.msg_connect(decoder, "out", parser, "in")
    top.msg_connect(decoder, "out", counter, "in")
    top.msg_connect(parser, "out", listener, "in")
    top.run()

    seconds = composite.size / RATE
    for kind in sorted(listener.seen):
        for text, times in listener.seen[kind].most_common(4):
            print(f"{kind}: {text!r} ({times} times)")
    count = len(counter.groups)
    print(f"{count} groups in {seconds:.0f} s, {count / seconds:.2f} a second; offsets {collections.Counter(g[8:] for g in counter.groups)}")


main(sys.argv[1])
