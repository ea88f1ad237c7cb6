#!/usr/bin/env python3
"""A microcontroller with a boot loader on a pseudo-terminal, alone or as a node of a multi-master network. Prints a line
for everything that the host does to it; a line that begins with PROTOCOL is the host's fault. Its flash is kept in a file.

Orders on standard input, besides those of serial_line.py:
    break                 the line was held in the break state, which a pseudo-terminal does not carry
    ignore LETTER [COUNT [AFTER]]   such commands get no answer, beginning after so many that do
    refuse COUNT          the next blocks are refused
"""
import argparse
import collections
import struct
import time

from serial_line import Line, say

ACK, NAK = b"\x06", b"\x15"
HOST, IN_BOOT_LOADER, EVERYBODY = 0, 254, 255
LEAVE_PASS_THRU = b"leave passthru mode"


class Chip:
    def __init__(self, options):
        self.options = options
        self.flash = bytearray(b"\xff" * options.size)
        self.in_boot_loader = False
        self.refusals = 0
        self.save()

    def save(self):
        if self.options.flash:
            with open(self.options.flash, "wb") as file:
                file.write(self.flash)

    def enter_boot_loader(self):
        if not self.in_boot_loader:
            say("boot loader entered")
        self.in_boot_loader = True

    def write_page(self, address, data):
        page = self.options.page
        if not self.in_boot_loader or address % page or len(data) != page or address + page > len(self.flash):
            say(f"PROTOCOL {len(data)} bytes for {address:04x}, boot loader: {self.in_boot_loader}")
            return False
        if self.refusals:
            self.refusals -= 1
            return False
        self.flash[address:address + page] = data
        self.save()
        say(f"page {address:04x}")
        return True


class Device:
    """Reads the line with a generator, which starts anew when the host pauses in the middle of a command."""

    PAUSE_S = 0.5

    def __init__(self, line, options):
        self.line, self.options = line, options
        self.chip = Chip(options)
        self.asleep = options.asleep
        self.passes_through = not options.pass_thru
        self.ignored = collections.defaultdict(lambda: [0, 0])
        self.has_token, self.offered_at = options.traffic, 0
        self.recent = b""
        self.restart()

    def restart(self):
        self.heard_at = time.monotonic()
        self.reader = self.read_commands()
        next(self.reader)

    def order_break(self):
        self.asleep = False
        self.chip.enter_boot_loader()

    def order_ignore(self, letter, count="1000000", after="0"):
        self.ignored[letter] = [int(after), int(count)]

    def order_refuse(self, count):
        self.chip.refusals = int(count)

    def is_ignored(self, letter):
        counts = self.ignored[letter]
        index = 0 if counts[0] else 1
        ignore = index == 1 and counts[1] > 0
        counts[index] -= counts[index] > 0
        return ignore

    def tick(self):
        if self.has_token and self.passes_through and time.monotonic() - self.offered_at > 0.3:
            self.offered_at = time.monotonic()
            self.send_frame(HOST, self.options.nodes[0], ord("!"))

    def receive(self, data):
        if time.monotonic() - self.heard_at > self.PAUSE_S:
            self.restart()
        for byte in data if not self.asleep else b"":
            self.reader.send(byte)
            self.recent = (self.recent + bytes([byte]))[-len(LEAVE_PASS_THRU):]
            if self.options.pass_thru and self.recent == LEAVE_PASS_THRU:
                self.passes_through = False
                say("pass-thru left")
        self.heard_at = time.monotonic()

    @staticmethod
    def take(count):
        data = b""
        while len(data) < count:
            data += bytes([(yield)])
        return data

    def read_commands(self):
        while True:
            if (yield) != ord(">"):
                continue
            if self.options.nodes and self.passes_through:
                yield from self.read_frame()
            elif not self.is_ignored(letter := chr((yield))):
                yield from self.obey_directly(letter)

    def obey_directly(self, letter):
        if letter == "C" or (letter == "T" and not self.chip.in_boot_loader):
            self.line.answer(ACK)
        elif letter == "B":
            self.chip.enter_boot_loader()
        elif letter == "I":
            self.line.answer(self.options.id)
        elif letter == "R":
            self.chip.in_boot_loader = False
            say("application started")
            self.line.answer(ACK)
        elif letter == "P" and self.options.pass_thru:
            self.passes_through = True
            say("pass-thru entered")
            self.line.answer(ACK)
        elif letter == "W":
            address, = struct.unpack("<H", (yield from self.take(2)))
            self.line.answer(ACK)
            data = yield from self.take(self.options.page)
            checksum = yield from self.take(2)
            is_good = checksum == struct.pack("<H", sum(data) % 2**16) and self.chip.write_page(address, data)
            self.line.answer((ACK if is_good else NAK) + checksum)

    def send_frame(self, destination, source, command, payload=b""):
        body = struct.pack("<BHBB", destination, len(payload), source, command) + payload
        self.line.answer(b">" + body + struct.pack("<H", sum(body) % 2**16))

    def read_frame(self):
        head = yield from self.take(5)
        destination, length, source, command = struct.unpack("<BHBB", head)
        payload = yield from self.take(length)
        if (yield from self.take(2)) != struct.pack("<H", sum(head + payload) % 2**16) or source != HOST:
            return say("PROTOCOL source or checksum:", head.hex())
        if self.is_ignored(chr(command)):
            return
        for node in self.options.nodes:
            is_target = node == self.options.nodes[-1]
            address = IN_BOOT_LOADER if is_target and self.chip.in_boot_loader else node
            if destination in (address, EVERYBODY):
                self.obey_as_node(address, is_target, chr(command), payload)

    def obey_as_node(self, address, is_target, command, payload):
        good = 3 if address == IN_BOOT_LOADER else 1
        if command == "\1" and self.has_token:
            self.has_token = False
            say("token given to the host")
        elif command in "PIV!":
            answers = {"I": self.options.id, "V": (b"Node %d" % address).ljust(32, b"\0")}
            self.send_frame(HOST, address, good, answers.get(command, b""))
            if command == "!":
                say("token passed to", address)
        elif command in "BW" and not is_target:
            say(f"PROTOCOL {command} for node {address}")
        elif command == "B":
            self.chip.enter_boot_loader()
        elif command == "W":
            is_good = self.chip.write_page(int.from_bytes(payload[:2], "little"), payload[2:])
            self.send_frame(HOST, address, good if is_good else 2)


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("link", help="name under which the port appears")
    parser.add_argument("--flash", help="the file that holds the flash")
    parser.add_argument("--size", type=int, default=8192)
    parser.add_argument("--page", type=int, default=64)
    parser.add_argument("--id", type=bytes.fromhex, default="07931e01", help="four bytes in hexadecimal")
    parser.add_argument("--asleep", action="store_true", help="answer nothing before a break")
    parser.add_argument("--nodes", type=int, nargs="+", help="a network of these nodes; the last one takes the firmware")
    parser.add_argument("--traffic", action="store_true", help="the first node has the token and offers it")
    parser.add_argument("--pass-thru", action="store_true", help="the network lies behind a pass-thru node")
    parser.add_argument("--baud", type=int, default=0, help="be as slow as such a line")
    options = parser.parse_args()
    line = Line(options.link, options.baud)
    line.serve(Device(line, options))


if __name__ == "__main__":
    main()
