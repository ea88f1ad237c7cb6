#!/usr/bin/env python3
"""The front panel's LCD module on a pseudo-terminal. Prints a line for everything that the host does to it; a line
that begins with PROTOCOL is the host's fault. What it shows is kept in a PGM file.

Orders on standard input, besides those of serial_line.py:
    refuse COUNT          the next commands get the error answer
    reset                 the module starts anew, from its boot state
"""
import argparse
import binascii
import copy
import os
import time

from serial_line import Line, say

WIDTH, HEIGHT = 244, 68
ESCAPE = 4
PACKET_GAP_S = 1


def crc(data):
    """CRC-16/X-25, which is the CCITT CRC with all bits mirrored."""
    mirrored = bytes(int(f"{byte:08b}"[::-1], 2) for byte in data)
    return (int(f"{binascii.crc_hqx(mirrored, 0xFFFF):016b}"[::-1], 2) ^ 0xFFFF).to_bytes(2, "little")


assert crc(b"123456789") == b"\x6e\x90"


class Module:
    def __init__(self, line, picture_path):
        self.line, self.picture_path = line, picture_path
        self.boot_state = {"screen": bytearray(WIDTH * HEIGHT), "lights": (100, 100), "contrast": 127, "leds": {}}
        self.user_flash = bytes(16)
        self.refusals = 0
        self.order_reset()

    def order_reset(self):
        self.state = copy.deepcopy(self.boot_state)
        self.reader = self.read_packets()
        next(self.reader)
        self.show()

    def order_refuse(self, count):
        self.refusals = int(count)

    def tick(self):
        pass

    def receive(self, data):
        for byte in data:
            self.reader.send(byte)

    def read_packets(self):
        packet = b""
        while True:
            since = time.monotonic()
            byte = yield
            if packet and time.monotonic() - since > PACKET_GAP_S:
                say("PROTOCOL unfinished packet:", packet.hex())
                packet = b""
            packet += bytes([byte])
            if len(packet) < 4 or len(packet) < 4 + packet[1]:
                continue
            (kind, _), payload, is_whole = packet[:2], packet[2:-2], crc(packet[:-2]) == packet[-2:]
            if not is_whole:
                say("PROTOCOL wrong CRC:", packet.hex())
            packet = b""
            if is_whole and kind == 40 and len(payload) == 6 and payload[:2] == b"\2\6":
                yield from self.read_picture(*payload[2:])
            if is_whole:
                self.answer(kind, payload)

    def read_picture(self, left, top, width, height):
        pixels = b""
        while len(pixels) < width * height:
            count, value = 1, (yield)
            if value == ESCAPE:
                count, value = (yield), (yield)
                if count < 4 or value == ESCAPE:
                    say(f"PROTOCOL a run of {count} times {value}")
            pixels += bytes([value]) * count
        if len(pixels) != width * height or left + width > WIDTH or top + height > HEIGHT:
            return say(f"PROTOCOL {len(pixels)} pixels for {width}x{height}+{left}+{top}")
        for row in range(height):
            start = (top + row) * WIDTH + left
            self.state["screen"][start:start + width] = pixels[row * width:(row + 1) * width]
        self.show()
        say(f"picture {width}x{height}+{left}+{top}")

    def answer(self, kind, payload):
        reply = None if self.refusals else self.execute(kind, payload)
        self.refusals -= self.refusals > 0
        packet = bytes([kind | 0xC0, 0]) if reply is None else bytes([kind | 0x40, len(reply)]) + reply
        self.line.answer(packet + crc(packet))

    def execute(self, kind, payload):
        match kind, list(payload):
            case 0, _:
                return payload
            case 1, [0]:
                return b"LCD244:h1.0,f2.1"
            case 1, [1]:
                return b"SIMULATED00000017"
            case 2, _:
                self.user_flash = payload.ljust(16, b"\0")
                say("flash", payload.hex())
            case 3, [count]:
                return self.user_flash[:count]
            case 4, []:
                self.boot_state = copy.deepcopy(self.state)
                say("boot state stored")
            case 6, []:
                self.state["screen"] = bytearray(WIDTH * HEIGHT)
                self.show()
                say("clear")
            case 13, [contrast]:
                self.state["contrast"] = contrast
                say("contrast", contrast)
            case 14, [backlight, keypad] if max(backlight, keypad) <= 100:
                self.state["lights"] = backlight, keypad
                say("lights", backlight, keypad)
            case 34, [output, level] if 1 <= output <= 12 and level <= 100:
                self.state["leds"][12 - output] = level
                say("led", 12 - output, level)
            case 40, [0, 2] | [2, 6, _, _, _, _]:
                pass
            case _:
                return say("PROTOCOL unknown command:", kind, payload.hex())
        return b""

    def show(self):
        if self.picture_path:
            with open(self.picture_path + ".new", "wb") as file:
                file.write(b"P5\n%d %d\n255\n" % (WIDTH, HEIGHT) + self.state["screen"])
            os.replace(self.picture_path + ".new", self.picture_path)


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("link", help="name under which the port appears")
    parser.add_argument("--picture", help="the PGM file")
    parser.add_argument("--baud", type=int, default=0, help="be as slow as such a line; the real one has 9600")
    options = parser.parse_args()
    line = Line(options.link, options.baud)
    line.serve(Module(line, options.picture))


if __name__ == "__main__":
    main()
