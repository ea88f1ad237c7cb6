#!/usr/bin/env python3
"""A small client of the remote-control link that shares no code with the engine.

    remote_client.py HOST[:PORT] list [PATH]          every parameter with its path and value, or one with its choices
    remote_client.py HOST[:PORT] set PATH TEXT        PATH as listed, or a key that no other has. TEXT as listed, or as
                                                      it is shown ("9.0 %"). A choice by its name, number or beginning
    remote_client.py HOST[:PORT] run KEY              presses a button, such as "exit" in recovery mode
    remote_client.py HOST[:PORT] backup FILE.zip
    remote_client.py HOST[:PORT] restore FILE.zip     replaces all settings, and restarts the engine
    remote_client.py HOST[:PORT] update FILE.pak      what becomes of it shows in "update_status"
    remote_client.py HOST[:PORT] drag PATH N SECONDS  N clients at once, all moving this slider: a load for the engine

The password is taken from the environment variable CORVEX_PASSWORD.
"""
import codecs
import hashlib
import os
import re
import select
import socket
import struct
import sys
import time
import zlib
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

VERSION = 782
DRAG_PERIOD_S = 0.05
PING, PARAMETER_REQUEST, AUTH, CHALLENGE, BENCHMARK_RESULT = 2, 10, 12, 85, 92
PARAMETER_REPLY, REFUSED, HANDSHAKE_COMPRESSED, PARAMETER_VALUE = 101, 103, 171, 172
COMMAND, FILE_HEADER, FILE_DATA, FILE_ACK, BACKUP = 11, 13, 14, 173, 178
UPDATE_FILE, BACKUP_FILE, BLOCK_BYTES = 0x33E0229, 0x33E022A, 65536
PING_MARKER = 0xF59485F3
GET, SET, DONE = 323, 325, 3
LABEL = 4  # a control that may say all in its title
INTEGER_TYPES, FLOAT_TYPE = range(1, 6), 6
REFUSALS = {888850: "this client is too old", 888851: "wrong password", 888852: "the unit has no password yet"}

# Items of runs.
INDEX, CONTROL, INSTANCE, CORE, DATA_TYPE, SCALE, OFFSET, RAW_VALUE, FLAGS, KEY = 2, 3, 4, 5, 6, 11, 12, 13, 15, 23
TITLE, TEXT = 26, 27
REQUEST_CODE, REQUEST_STATUS, LINK_RATE = 33, 35, 117
PARAMETER_COUNT, PARAMETER, PARAMETER_COUNT_AGAIN, ACCESS_LEVEL, VIS_LIST_MEMBERS = 100, 304, 310, 311, 705
CHOICE, CHOICE_NAME, CHOICE_VALUE = 48, 600, 601  # titles have such names too
FILE_KIND, FILE_SIZE, FILE_ID, FILE_CRC, FILE_OFFSET, FILE_RECEIVED, FILE_BLOCK = 1, 2, 3, 8, 9, 200, 240
BACKUP_CODE, BACKUP_ACCEPTED, BACKUP_TEXT = 1, 2, 3
BACKUP_IS_PREPARED = 2
STRING, UNSIGNED_BYTE, INT32, BLOB = 0x0000, 0x4000, 0xA000, 0xE000
INTEGERS = {0x2000: "<b", UNSIGNED_BYTE: "<B", 0x6000: "<h", 0x8000: "<H", INT32: "<i"}
BY_OPERATOR = 0xC0  # flags of a value: modified, and changed by a client


def foreign(error):
    """Letters that Windows-1252 lacks: the byte 0x90 and four digits for each of their UTF-16 units."""
    if isinstance(error, UnicodeEncodeError):
        units = error.object[error.start:error.end].encode("utf-16-be", "surrogatepass").hex(" ", 2).upper()
        return b"".join(b"\x90" + unit.encode() for unit in units.split()), error.end
    units = re.match(rb"(\x90[0-9A-F]{4})*", error.object[error.start:])[0]
    letters = bytes.fromhex(units.replace(b"\x90", b"").decode()).decode("utf-16-be", "replace")
    return letters or "\uFFFD", error.start + (len(units) or 1)


codecs.register_error("foreign", foreign)


def item(number, value):
    if isinstance(value, int):
        return struct.pack("<HI", INT32 | number, value & 0xFFFFFFFF)
    if isinstance(value, bytes):
        return struct.pack("<Hi", BLOB | number, len(value)) + value
    text = value.encode("cp1252", "foreign") + b"\0"
    return struct.pack("<Hi", STRING | number, len(text)) + text


def items(run, counts_of_raw_words=()):
    """The (number, value) pairs of a run."""
    at = 0
    while at < len(run):
        (tag,) = struct.unpack_from("<H", run, at)
        kind, number = tag & 0xE000, tag & 0x1FFF
        form = INTEGERS.get(kind, "<i")
        (value,) = struct.unpack_from(form, run, at + 2)
        at += 2 + struct.calcsize(form)
        if kind in (STRING, BLOB):
            value, at = run[at:at + value], at + value
        if kind == STRING:
            value = value.split(b"\0")[0].decode("cp1252", "foreign")
        if number in counts_of_raw_words:
            at += 4 * value
        yield number, value


def value_of(parameter):
    """A text, or a number as it is set."""
    if TEXT in parameter or parameter[DATA_TYPE] in INTEGER_TYPES:
        return parameter.get(TEXT, parameter.get(RAW_VALUE, 0))
    if parameter[DATA_TYPE] == FLOAT_TYPE:
        (scale,), (offset,) = (struct.unpack("<f", parameter.get(tag, struct.pack("<f", default)))
                               for tag, default in ((SCALE, 1), (OFFSET, 0)))
        return round(parameter.get(RAW_VALUE, 0) / scale + offset, 6)
    titles = items(parameter.get(TITLE, b"")) if parameter[CONTROL] == LABEL else ()
    return next((text for number, text in titles if number == CHOICE_NAME), "")  # the longest


class Link:
    def __init__(self, address, bytes_per_second=1000000):
        host, _, port = address.partition(":")
        self.socket = socket.create_connection((host, int(port or 7300)), timeout=20)
        self.socket.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.send(HANDSHAKE_COMPRESSED, struct.pack(">II", VERSION, 0))
        _, challenge = struct.unpack(">II", self.expect(CHALLENGE))
        password = os.environ.get("CORVEX_PASSWORD", "").encode("cp1252", "replace")  # as the engine keeps it
        self.send(AUTH, b"\1" + hashlib.sha1(b"pravi" + struct.pack("<I", challenge) + password + b"meldo").digest())
        self.read_snapshot(zlib.decompress(self.expect(HANDSHAKE_COMPRESSED)))
        self.send(PING, struct.pack(">I", PING_MARKER) + item(LINK_RATE, bytes_per_second))  # ends the benchmark
        self.expect(BENCHMARK_RESULT)

    def read_snapshot(self, run):
        snapshot = list(items(run, [VIS_LIST_MEMBERS]))
        self.parameters, self.choices = {}, {}
        for form in (list(items(form)) for number, form in snapshot if number == PARAMETER):
            parameter = dict(form)
            path = f"/i{parameter.get(INSTANCE, 0)}/c{parameter.get(CORE, 0)}/{parameter[KEY]}"
            self.parameters[path] = parameter
            # The first name is the longest, so it must be the last to go into the dictionary.
            choices = (dict(reversed(list(items(choice)))) for number, choice in form if number == CHOICE)
            self.choices[path] = {choice[CHOICE_VALUE]: choice.get(CHOICE_NAME, "") for choice in choices}
        numbers = dict(snapshot)
        if numbers[PARAMETER_COUNT] != numbers[PARAMETER_COUNT_AGAIN]:
            sys.exit("The snapshot is inconsistent.")
        self.access_level = numbers[ACCESS_LEVEL]
        self.snapshot = snapshot

    def send(self, kind, payload):
        compact = (bytes([n]) if n < 255 else b"\xFF" + n.to_bytes(3, "big") for n in (len(payload), kind))
        self.socket.sendall(b"".join(compact) + payload)

    def read(self, count):
        data = b""
        while len(data) < count:
            data += self.socket.recv(count - len(data)) or sys.exit("The engine has closed the link.")
        return data

    def receive(self):
        length, kind = (n if (n := self.read(1)[0]) < 255 else int.from_bytes(self.read(3), "big") for _ in range(2))
        return kind, self.read(length)

    def expect(self, wanted):
        while True:
            kind, payload = self.receive()
            if kind == wanted:
                return payload
            if kind == REFUSED:
                sys.exit("Refused: " + REFUSALS.get(int.from_bytes(payload[:4], "big"), "for an unknown reason"))
            if kind == BACKUP and (answer := dict(items(payload)))[BACKUP_CODE] != BACKUP_IS_PREPARED:
                sys.exit("Refused: " + (answer.get(BACKUP_TEXT) or "backups take the administrator's password."))

    def describe(self, wanted=""):
        """The lines that show all parameters, or those of this path or key with their choices."""
        for path, parameter in self.parameters.items():
            if wanted in ("", path, parameter[KEY]):
                yield f"{path} = {value_of(parameter)}"
                for value, name in self.choices[path].items() if wanted else ():
                    yield f"  {'*' if value == parameter.get(RAW_VALUE, 0) else ' '} {value}  {name}"

    def request(self, code, path, text=""):
        self.send(PARAMETER_REQUEST, item(REQUEST_CODE, code) + item(KEY, path) + item(TEXT, text))
        reply = dict(items(self.expect(PARAMETER_REPLY)))
        if reply[REQUEST_STATUS] != DONE:
            sys.exit("\n".join([f"{path} is unknown, or cannot be set to that.", *self.describe(path)]))
        return reply.get(TEXT)

    def set_raw(self, path, value):
        flags = struct.pack("<HB", UNSIGNED_BYTE | FLAGS, BY_OPERATOR)
        self.send(PARAMETER_VALUE, struct.pack(">I", self.parameters[path][INDEX]) + flags + item(RAW_VALUE, value))

    def run(self, key):
        indexes = [parameter.get(INDEX, 0) for parameter in self.parameters.values() if parameter[KEY] == key]
        self.send(COMMAND, struct.pack(">I", (indexes or sys.exit(f"{key} is unknown."))[0]))
        self.request(GET, key)  # is answered after it

    def send_file(self, kind, data):
        self.send(FILE_HEADER, item(FILE_KIND, kind) + item(FILE_SIZE, len(data)) + item(FILE_ID, 1) +
                  item(FILE_CRC, zlib.crc32(data)))
        while (at := dict(items(self.expect(FILE_ACK)))[FILE_RECEIVED]) != len(data):
            block = data[at:at + BLOCK_BYTES] if at >= 0 else sys.exit(
                'The engine does not take this file. Files go to port 7300; updates need "Remote Software Update".')
            self.send(FILE_DATA, item(FILE_ID, 1) + item(FILE_SIZE, len(block)) + item(FILE_OFFSET, at) +
                      item(FILE_BLOCK, block))

    def backup(self):
        if not any(parameter[KEY] == "backup_pass_phrase" for parameter in self.parameters.values()):
            sys.exit("Backups are made on port 7300.")
        self.send(BACKUP, item(BACKUP_CODE, 1))
        header, data = dict(items(self.expect(FILE_HEADER))), b""
        while True:
            self.send(FILE_ACK, item(FILE_RECEIVED, len(data)) + item(FILE_ID, header[FILE_ID]))
            if len(data) == header[FILE_SIZE]:
                return data
            data += dict(items(self.expect(FILE_DATA)))[FILE_BLOCK]

    def restore(self, archive):
        self.send_file(BACKUP_FILE, archive)
        answer = dict(items(self.expect(BACKUP)))
        return answer[BACKUP_TEXT] if answer[BACKUP_ACCEPTED] == 1 else sys.exit("Refused: " + answer[BACKUP_TEXT])


def drag(address, path, count, seconds):
    with ThreadPoolExecutor(16) as pool:  # the engine has room for 32 callers that have yet to log in
        links = {link.socket: link for link in pool.map(Link, [address] * count)}
    base = next(iter(links.values())).parameters[path].get(RAW_VALUE, 0)
    step = received = 0
    for _ in range(int(seconds / DRAG_PERIOD_S)):
        end = time.monotonic() + DRAG_PERIOD_S
        for link in links.values():
            step += 1
            link.set_raw(path, base - step % 7)
        while (left := end - time.monotonic()) > 0:
            for ready in select.select(links, [], [], left)[0]:
                received += links[ready].receive()[0] == PARAMETER_VALUE
    print(f"{count} clients sent {step} values and received {received}.")


def main(address=None, command=None, *arguments):
    if command == "list" and len(arguments) <= 1:
        print("\n".join(Link(address).describe(*arguments)) or sys.exit(f"{arguments[0]} is unknown."))
    elif command == "set" and len(arguments) == 2:
        link = Link(address)
        paths = [path for path, parameter in link.parameters.items() if parameter[KEY] == arguments[0]]
        if len(paths) > 1:
            sys.exit("Several have this key: " + " ".join(paths))
        link.request(SET, *arguments)
        print(arguments[0], "=", link.request(GET, arguments[0]))
    elif command == "run" and len(arguments) == 1:
        Link(address).run(arguments[0])
    elif command == "backup" and len(arguments) == 1:
        Path(arguments[0]).write_bytes(Link(address).backup())
    elif command == "restore" and len(arguments) == 1:
        print("Restored.", Link(address).restore(Path(arguments[0]).read_bytes()))
    elif command == "update" and len(arguments) == 1:
        Link(address).send_file(UPDATE_FILE, Path(arguments[0]).read_bytes())
    elif command == "drag" and len(arguments) == 3:
        drag(address, arguments[0], int(arguments[1]), float(arguments[2]))
    else:
        sys.exit(__doc__)


if __name__ == "__main__":
    sys.stdout.reconfigure(errors="replace")  # not every terminal has all characters
    main(*sys.argv[1:])
