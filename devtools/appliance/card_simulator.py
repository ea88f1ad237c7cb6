#!/usr/bin/env python3
"""A back-panel card on a pseudo-terminal. Prints a line for everything that the host does to it; a line that begins
with PROTOCOL is the host's fault.

Orders on standard input, besides those of serial_line.py:
    inputs HEX            the byte of the contacts (active low)
    power 0|1             the answer to the power query
    register HEX HEX      what a read of that FPGA register gives
    reset                 the card starts anew: forgets its registers and prints dots for two seconds
"""
import argparse
import struct
import time

from serial_line import Line, say

NAMES = {
    "QM424": ("QM424 Dolby Processor", "1.3"),
    "QM426": ("QM426 Dolby Processor", "1.0"),
    "QM468": ("QM468 Management Interface", "1.5"),
}
FPGA, DECODER = 7, 12
PREAMBLE = b"\x0a" * 4
SYNC = b"\x0b\x77\x0b\x74"


def packet_crc(data):
    """The plain remainder of the data by x^16 + x^15 + x^2 + 1, with no zeros appended."""
    remainder = 0
    for byte in data:
        for bit in range(7, -1, -1):
            remainder = remainder << 1 | byte >> bit & 1
            if remainder >> 16:
                remainder ^= 0x18005
    return remainder


assert packet_crc(b"123456789") == 0xD52E and packet_crc(bytes.fromhex("0000000c00f000000004")) == 0x0EE4


class Registers:
    """Takes preamble, header, data and checksum; then shifts out a word of nothing and its reply."""

    def __init__(self, readable):
        self.readable, self.written = readable, {}
        self.deselect()

    def deselect(self):
        self.request, self.reply = b"", None

    def shift(self, byte):
        if self.reply is not None:
            return self.reply.pop(0) if self.reply else 0
        self.request += bytes([byte])
        if len(self.request) >= 8 and len(self.request) == 4 + 4 * int.from_bytes(self.request[4:6], "big"):
            self.reply = bytearray(4) + self.execute()
        return 0

    def execute(self):
        header, *data, checksum = struct.unpack(f">{len(self.request) // 4 - 1}I", self.request[4:])
        address = header & 0xFFFF
        if self.request[:4] != PREAMBLE or (header + sum(data) + checksum) % 2**32:
            say("PROTOCOL preamble or checksum:", self.request.hex())
            return b""
        if data:
            self.written[address] = data[0]
            say(f"write {address:04x} {data[0]:08x}")
        # Registers 81xx that nobody has set show what was written to 80xx.
        words = [] if data else [self.readable.get(address, self.written.get(address - 0x100, 0))]
        words.insert(0, (len(words) + 2) << 16 | address)
        return struct.pack(f">{len(words) + 1}I", *words, -sum(words) % 2**32)


class Decoder:
    """The QM432: packets for ping and parameters. It answers register transfers too."""

    def __init__(self):
        self.registers = Registers({0x8112: 0x432})
        self.request, self.reply = b"", bytearray()
        self.awake_at = 0

    def deselect(self):
        self.registers.deselect()
        self.request = b""

    def shift(self, byte):
        self.request += bytes([byte])
        if self.request[0] == PREAMBLE[0]:
            return self.registers.shift(byte)
        out = self.reply.pop(0) if self.reply else 0
        if not SYNC.startswith(self.request[:4]):
            self.request = b""
        elif len(self.request) >= 8 and len(self.request) == 4 + int.from_bytes(self.request[4:8], "big"):
            self.execute(self.request[4:])
            self.request = b""
        return out

    def execute(self, packet):
        _, sequence, kind, inner_length = struct.unpack(">IBBI", packet[:10])
        payload = packet[10:-2]
        if packet_crc(packet[:-2]) != int.from_bytes(packet[-2:], "big") or inner_length != len(payload) + 4:
            return say("PROTOCOL length or CRC:", packet.hex())
        if time.monotonic() < self.awake_at:
            return
        kind, payload = (0xF1, b"") if kind == 0xF0 else (kind | 0x80, self.set_parameters(payload))
        body = struct.pack(">IBBI", len(payload) + 12, sequence, kind, len(payload) + 4) + payload
        self.reply = bytearray(21) + SYNC + body + struct.pack(">H", packet_crc(body)) + bytes(4)

    @staticmethod
    def set_parameters(records):
        statuses = b""
        while records:
            category, number, kind, length = struct.unpack(">BBBI", records[:7])
            say(f"decoder {category},{number} type {kind} = {int.from_bytes(records[7:3 + length], 'big')}")
            statuses += bytes([0, category, number, kind])
            records = records[3 + length:]
        return statuses


class Card:
    def __init__(self, line, options):
        self.line, self.options = line, options
        self.inputs, self.power = 0xFF, 1
        self.readable = {0x8100: options.identification, 0x8110: 0x24}
        self.start(0)

    def start(self, boot_s):
        self.devices = {} if self.options.no_fpga else {FPGA: Registers(self.readable), DECODER: Decoder()}
        self.command, self.booted_at = b"", time.monotonic() + boot_s
        self.petted_at = None

    def order_inputs(self, byte):
        self.inputs = int(byte, 16)

    def order_power(self, good):
        self.power = int(good)

    def order_register(self, address, value):
        self.readable[int(address, 16)] = int(value, 16)

    def order_reset(self):
        self.start(2)

    def tick(self):
        if time.monotonic() < self.booted_at:
            self.line.write(b".")
        elif self.petted_at and time.monotonic() - self.petted_at > 10:
            self.petted_at = None
            say("watchdog bites")

    def receive(self, data):
        if time.monotonic() < self.booted_at:
            return
        *commands, self.command = (self.command + data).split(b"\r")
        for command in commands:
            self.line.answer(command + b"\r\n\r" + self.execute(command.decode("latin-1")).encode())

    def execute(self, command):
        try:
            letter, data = command[0], [int(word, 16) for word in command[1:].split()]
        except (IndexError, ValueError):
            letter = "?"
        if letter not in "abghilprswx":
            say("PROTOCOL unknown command:", repr(command))
            return "ERROR: Unrecognized Command\n\r"
        if self.options.verbose or letter in "bhlrwx" or (letter == "g" and data):
            say("command", command)
        text = self.perform(letter, data)
        return (text + "\n\r" if text else "") + "Ok\n\r"

    def perform(self, letter, data):
        if letter == "i":
            name, version = NAMES[self.options.card]
            return f" Brennmark {name} Version {self.options.version or version}"
        if letter == "s" and data:
            return self.transfer(data[0], data[1:])
        if letter == "g" and not data:
            return f"0x{self.inputs:02X}"
        if letter == "a":
            return str(self.power)
        if letter in "pw":
            self.petted_at = time.monotonic() if letter == "p" else None
        if letter == "r" and data == [0x5F] and self.devices:
            self.devices[DECODER].awake_at = time.monotonic() + 2
        return ""

    def transfer(self, select, data):
        for number, device in self.devices.items():
            if number != select:
                device.deselect()
        device = self.devices.get(select)
        return "".join(f"{device.shift(byte) if device else 0xFF:02X} " for byte in data)


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("link", help="name under which the port appears")
    parser.add_argument("--card", choices=NAMES, default="QM424")
    parser.add_argument("--version", help="of the firmware")
    parser.add_argument("--identification", type=lambda text: int(text, 16), default=0x514D3432, help="the FPGA's word")
    parser.add_argument("--no-fpga", action="store_true")
    parser.add_argument("--baud", type=int, default=0, help="be as slow as such a line")
    parser.add_argument("--verbose", action="store_true", help="print every command")
    options = parser.parse_args()
    line = Line(options.link, options.baud)
    line.serve(Card(line, options))


if __name__ == "__main__":
    main()
