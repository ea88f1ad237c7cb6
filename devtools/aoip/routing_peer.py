#!/usr/bin/env python3
"""Plays another device of the audio-over-IP network against a running engine, from a second host or network namespace.
It shares nothing with the engine's code. It changes source 1 and GPO port 1 of the engine.

    routing_peer.py ENGINE OWN_ADDRESS stranger      from an address that is not on the whitelist
    routing_peer.py ENGINE OWN_ADDRESS session advertisements allocation gpio web       from one that is
    routing_peer.py ENGINE OWN_ADDRESS announce=N    announces N sources, for a minute
    routing_peer.py ENGINE OWN_ADDRESS flood=SECONDS made-up terminals and damaged datagrams
"""
import argparse
import itertools
import random
import re
import socket
import struct
import sys
import time

ADVERTISEMENTS, CONTACTS = "239.192.255.3", "239.192.255.4"
NUMBERS = {1: ">I", 7: ">B", 8: ">H", 9: ">Q"}
ELEMENT_BYTES = {2: 1, 3: 1, 4: 2, 5: 4, 6: 1, 10: 8}
BAD_COMMAND, BAD_PORT = "ERROR 1000 bad command", "ERROR 1002 bad port number"
failures = 0


def check(what, found, wanted=True):
    global failures
    is_good = bool(wanted.fullmatch(found)) if isinstance(wanted, re.Pattern) else found == wanted
    failures += not is_good
    print("ok  " if is_good else "FAIL", what, "" if is_good else f"\n     found  {found!r}\n     wanted {wanted!r}", flush=True)


def number_of(address):
    return int.from_bytes(socket.inet_aton(address), "big")


def message(code, *items):
    """An item is (tag, type, value)."""
    out = code.encode() + struct.pack(">H", len(items))
    for tag, kind, value in items:
        out += (tag.encode() if isinstance(tag, str) else struct.pack(">I", tag)) + bytes([kind])
        out += struct.pack(NUMBERS[kind], value) if kind in NUMBERS else struct.pack(">H", len(value)) + value
    return out


def parse(data):
    """The code, and the values by tag."""
    items, at = {}, 6
    for _ in range(int.from_bytes(data[4:6], "big")):
        tag, kind, at = data[at:at + 4], data[at + 4], at + 5
        if kind in NUMBERS:
            value, = struct.unpack_from(NUMBERS[kind], data, at)
            at += struct.calcsize(NUMBERS[kind])
        else:
            size = int.from_bytes(data[at:at + 2], "big") * ELEMENT_BYTES[kind]
            value, at = data[at + 2:at + 2 + size], at + 2 + size
        items[tag.decode() if tag.isalnum() else int.from_bytes(tag, "big")] = parse(value)[1] if kind == 6 else value
    return data[:4].decode("latin-1"), items


def advertisement(address, version, count, name=None, sources=()):
    """Full with a name, else short. A source is (entry, stream address, name, label)."""
    terminal = [("ADVV", 1, version), ("HWID", 8, address & 0xFFFF), ("INIP", 1, address), ("UDPC", 8, 4000), ("NUMS", 8, count)]
    terminal += [("ATRN", 3, name.ljust(32, b"\0"))] if name is not None else []
    items = [("PVER", 8, 2), ("ADVT", 7, 2 if name is None else 1), ("TERM", 6, message("INDI", *terminal))]
    for entry, stream, source_name, label in sources:
        channel = stream & 0x7FFF
        fields = [("PSID", 1, channel), ("SHAB", 7, 0), ("FSID", 1, stream), ("FAST", 7, 2), ("FASM", 7, 1),
                  ("BSID", 1, 0xEFC10000 | channel), ("BAST", 7, 1), ("BASM", 7, 0), ("LPID", 1, channel), ("STPL", 7, 0),
                  ("PSNM", 3, source_name.ljust(16, b"\0"))] + [("LABL", 3, label.ljust(10, b"\0"))] * bool(label)
        items.append((f"S{entry:03}", 6, message("INDI", *fields)))
    return message("NEST", *items)


class Datagrams:
    def __init__(self, peer, port, group=None):
        self.peer, self.sequence = peer, itertools.count(1)
        self.socket = socket.socket(type=socket.SOCK_DGRAM)
        self.socket.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
        self.socket.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(peer.own))
        self.socket.bind(("", port))
        if group:
            self.socket.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP, socket.inet_aton(group) + socket.inet_aton(peer.own))

    def send(self, body, address, port):
        self.socket.sendto(b"\3\0\2\7" + struct.pack(">I", next(self.sequence)) + bytes(8) + body, (address, port))

    def wait(self, matches, seconds):
        """The first message of the engine for which matches(code, items) holds; empty after the time."""
        end = time.monotonic() + seconds
        while (left := end - time.monotonic()) > 0:
            self.socket.settimeout(left)
            try:
                data, (sender, _) = self.socket.recvfrom(2000)
            except TimeoutError:
                break
            if sender == self.peer.engine and matches(*parse(data[16:])):
                if data[:4] != b"\3\0\2\7" or data[4:8] == bytes(4) or data[8:16] != bytes(8):
                    check("header of a datagram", data[:16].hex(), "03000207, a sequence number, zeros")
                return data[16:]
        return b""


class Session:
    def __init__(self, peer, login=True):
        self.socket = socket.create_connection((peer.engine, peer.port), 5, (peer.own, 0))
        self.socket.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        if login:
            self.tell("LOGIN")

    def tell(self, text):
        self.socket.sendall(text.encode("cp1252") + b"\r\n")

    def hear(self, quiet_s=0.7):
        """All that comes until the engine pauses, with "|" for the line ends."""
        self.socket.settimeout(quiet_s)
        data = b""
        try:
            while more := self.socket.recv(65536):
                data += more
        except TimeoutError:
            pass
        return data.decode("cp1252").removesuffix("\r\n").replace("\r\n", "|")

    def ask(self, text):
        self.tell(text)
        return self.hear()

    def expect(self, table):
        for text, wanted in table:
            check(repr(text), self.ask(text), wanted)


def stranger(peer):
    writes = ["SRC 1 PSNM:x", "DST 1 NAME:x", "BEGIN", "EXE", "END", "SAVE", "PASSWD x", "IP hostname x", "GPO 1 lllll",
              "CFG GPO 1 NAME:x"]
    for opening in ["VER\r\nIP\r\nSET", "IP\r\nSET\r\nSRC"]:  # by which the engine knows its own daemons
        session = Session(peer, login=False)
        check("may read", "IP ADDR:" in session.ask(opening))
        session.expect([("LOGIN", "ERROR 1004 access denied, not on whitelist"),
                        ("LOGIN x", "ERROR 1004 passwd unsupported, use ip whitelist")] + [(text, BAD_COMMAND) for text in writes])


def session(peer):
    one, other = Session(peer, login=False), Session(peer)
    pattern = re.compile
    source = 'SRC 1 PSNM:"%s" LABL:"Peer" RTPE:1 RTPA:"239.192.0.77%s" NCHN:2 RTPP:\\d+( INGN:-?\\d+)?'
    one.expect([
        ("ver", pattern(r'VER SXRP:1\.3 DEVN:".+" NSRC:\d+ NDST:\d+ NGPI:\d+ NGPO:\d+ PRODUCT:".+" MODEL:".*" SVER:".+"')),
        ("VER x", BAD_COMMAND), ("", BAD_COMMAND), ("SRCX", BAD_COMMAND), ("SX\bE\x7fET", "SET SXCLK_PRIO:0"),
        ("SRC 0", BAD_PORT), ("DST 999", BAD_PORT), ("GPI 99", BAD_PORT), ("MTR ICH 99", BAD_PORT), ("LVL OCH 99", BAD_PORT),
        ("SRC 1 PSNM:early", BAD_COMMAND), ("LOGIN", ""),
        ("PASSWD x", "ERROR 1004 passwd unsupported, use ip whitelist instead"), ("SAVEALL", ""),
        ("HELP", "HELP VER SRC DST IP BEGIN EXE END MTR LVL LOGIN SAVE STAT ADD DEL CFG GPI GPO SET|HELP COMMAND for more info"),
        ("? ip", "HELP IP: IP address x.x.x.x netmask x.x.x.x gateway x.x.x.x|HELP IP: IP dhcp|HELP IP: IP hostname name"),
        ("HLP what", "HELP WHAT: unknown"),
        ("STAT", 'ERROR 1005 "STAT" must specify object. Try HELP STAT'), ("STAT ICH", 'ERROR 1005 "STAT ICH" not supported'),
        ("CFG GPI", BAD_COMMAND), ("ADD", BAD_COMMAND), ("DEL GPO", ""), ("MTR ICH 1 2", BAD_COMMAND), ("LVL ICH", BAD_COMMAND),
        ("IP", pattern(f'IP ADDR:"{peer.engine}" LINK:1( DHCP:[01])?\\|IP hostname .+')),
        ("MTR ICH 1", pattern(r"MTR ICH 1 PEEK(:-?\d+){2}")), ("MTR X", pattern(r"BEGIN(\|MTR (SRC|DST) \d+ PEAK(:-?\d+)+)+\|END")),
        ('SRC 1 PSNM:"It\'s a long name of a source" LABL:Peer RTPE:1 RTPA:"239.192.0.77:6000"', ""),
        ("SRC 1", pattern(source % ("It´s a long name", ":6000"))),
        ("SRC 1 RTPA:239.192.0.77:5004", BAD_COMMAND), ("SRC 1 RTPP:40", BAD_COMMAND),
        ('SRC 1 RTPP:40 PSNM:First RTPA:"239.192.0.77:5004"', pattern(source % ("First", ""))),
        ("BEGIN\r\nSRC 1 PSNM:Dropped\r\nEND", ""),
        ("BEGIN\r\nSRC 1 PSNM:Second\r\nEXE", pattern(r"BEGIN\|" + source % ("Second", "") + r"\|END")),
    ])
    check("the others learn of a batch", other.hear(), "BEGIN|END")
    for text, wanted in [
        ("DST 1", r'DST 1 NAME:".*" ADDR:"[\d.:]*"( OUGN:-?\d+)? NCHN:2 BUFF:\d+'), ("STAT SRC 1", 'STAT SRC 1 ADDR:"239.192.0.77:5004"'),
        ("STAT DST 1", r'STAT DST 1 STREAM:(UP|DOWN) RADDR:"[\d.]+:\d+" RTPP:\d+(\|.*)?'),
        ("LVL ICH 1", r"BEGIN\|LVL ICH 1(\|LVL ICH 1\.[LR] (NO-)?LOW\|LVL ICH 1\.[LR] (NO-)?CLIP){2}\|END(\|LVL .*)?"),
    ]:
        Session(peer).expect([(text, pattern(wanted))])
    lines = b"SET\r\nHELP SAVE\nSET\r\n"
    for cut in range(len(lines)):
        other.socket.sendall(lines[:cut])
        time.sleep(0.07)
        other.socket.sendall(lines[cut:])
    answer = "SET SXCLK_PRIO:0|HELP SAVE: SAVE saves all settings immediately.|SET SXCLK_PRIO:0"
    check("lines cut at every byte", other.hear(), "|".join([answer] * len(lines)))
    crowd = [Session(peer, login=False) for _ in range(10)]
    time.sleep(3)
    check("one caller too many", crowd[-1].hear(), "Too many connections.|\0")


def is_advertisement(kind):
    return lambda code, items: code == "NEST" and items.get("ADVT") == kind


def advertisements(peer):
    group, requests = Datagrams(peer, 4001, ADVERTISEMENTS), Datagrams(peer, 4000)
    name = b"Name %d" % random.randrange(1000)
    control = Session(peer)
    control.ask(f'SRC 1 PSNM:"{name.decode()}" LABL:Peer RTPE:1 RTPA:239.192.0.77')
    found = group.wait(lambda _, items: items.get("S001", {}).get("PSNM", b"").rstrip(b"\0") == name, 25)
    check("a change is advertised", bool(found))
    if not found:
        return
    terminal = parse(found)[1]["TERM"]
    head = (number_of(peer.engine), terminal["ADVV"], terminal["NUMS"])
    golden = advertisement(*head, terminal["ATRN"], [(1, 0xEFC0004D, name, b"Peer")])
    check("a full advertisement, byte for byte up to its first source", found[6:len(golden)].hex(), golden[6:].hex())
    check("a short one, byte for byte", group.wait(is_advertisement(2), 32).hex(), advertisement(*head).hex())
    for _ in range(2):
        requests.send(message("READ", ("ADVD", 7, 1)), peer.engine, 4000)
    check("a request is answered", bool(group.wait(is_advertisement(1), 2)))
    check("and the second is not", group.wait(lambda code, items: is_advertisement(1)(code, items) and "S001" in items, 2), b"")
    group.send(advertisement(number_of(peer.own), random.randrange(2**32), 1), ADVERTISEMENTS, 4001)
    check("a stranger is asked for its sources", requests.wait(lambda *_: True, 3), message("READ", ("ADVD", 7, 1)))


def allocation(peer):
    group = Datagrams(peer, 4001, ADVERTISEMENTS)
    Session(peer).ask("SRC 1 RTPE:1 RTPA:239.192.0.77")
    time.sleep(2)
    first, second = 0x1122334455660001, 0x9922334455660001
    for what, code, requester, busy, owner in [
        ("taken", "WRIN", first, first, first), ("refused", "WRIN", second, second, first), ("read", "READ", second, 0, first),
        ("not freed by another", "WRIN", second, 0, first), ("freed from the same device", "WRIN", first + 1, 0, 0),
        ("taken by the other", "WRIN", second, second, second),
    ]:
        request = message("NEST", ("S200", 6, message(code, ("PSID", 1, 77), ("BUSY", 9, busy))), (0xFFFFFFFE, 9, requester))
        group.send(request, peer.engine, 4000)
        status = group.wait(is_advertisement(4), 3)
        start = message("NEST", ("PVER", 8, 2), ("ADVT", 7, 4), ("TERM", 6, message("INDI", ("HWID", 8, number_of(peer.engine) & 0xFFFF))),
                        ("S001", 6, message("INDI", ("PSID", 1, 77), ("BUSY", 9, owner))))[6:]
        end = message("NEST", (0xFFFFFFFF, 9, 0), (0xFFFFFFFE, 9, requester))[6:]
        check(what, status[6:].hex(), re.compile(start.hex() + ".*" + end.hex()))
    began = time.monotonic()
    group.wait(lambda code, items: is_advertisement(3)(code, items) and items["S001"]["BUSY"] == 0, 30)
    check("a reservation runs out after 21 s", round(time.monotonic() - began), 22 if time.monotonic() - began > 21.5 else 21)


def gpio(peer):
    group, control = Datagrams(peer, 2055, CONTACTS), Session(peer)
    pins = [21 * 256 + code for code in (8, 7, 6, 5, 4)]
    control.expect([('CFG GPO 1 NAME:"Door" SRCA:""', ""), ("GPO 1 hhhhh", "")])
    control.tell("CFG GPO 1 SRCA:21")
    for what in "the channel is asked for its state", "twice":
        check(what, group.wait(lambda code, _: code == "READ", 20), message("READ", *[(pin, 7, 0) for pin in pins]))
    control.expect([("CFG GPO 1", 'CFG GPO 1 NAME:"Door" SRCA:"21"'), ("ADD GPO 1", "GPO 1 hhhhh"), ("GPO 1 hLx", "GPO 1 hLhhh"),
                    ("GPO 1 xh", "GPO 1 hHhhh")])
    group.send(message("WRIN", (pins[0], 7, 0x45)), CONTACTS, 2060)
    check("a pulse from the channel", control.hear(2), "GPO 1 Lhhhh|GPO 1 Hhhhh")
    group.send(message("READ", (pins[1], 7, 0), (0xFFFFFFFF, 1, 99), (0xFFFFFFFC, 9, 5)), CONTACTS, 2060)
    check("a read request", group.wait(lambda _, items: 0xFFFFFFFD in items, 3),
          message("INDI", (0xFFFFFFFE, 1, 99), (pins[1], 7, 0), (0xFFFFFFFD, 7, 2), (0xFFFFFFFC, 9, 5)))

    with socket.create_server((peer.own, 9355)) as server:
        server.settimeout(10)
        control.ask(f'CFG GPO 1 SRCA:"{peer.own}:9355/4"')
        device = server.accept()[0]
    device.settimeout(10)
    check("another device's port is subscribed", device.recv(100), b"ADD GPI 4\n")
    device.sendall(b"GPI 3 lllll\r\nGPI 4 hhLhh\r\n")
    check("and followed", control.hear(2), "GPO 1 hhLhh")
    device.sendall(b"GPI 4 " + b"\b" * 6 + b"CFG GPO 1 NAME:Taken\r\n")
    check("which can give no other orders", "Taken" in control.hear(2), False)
    control.ask('CFG GPO 1 SRCA:""')


def web(peer):
    def get(path, host):
        with socket.create_connection((peer.engine, 80), 5, (peer.own, 0)) as connection:
            connection.sendall(f"GET {path} HTTP/1.1\r\nHost: {host}\r\nConnection: close\r\n\r\n".encode())
            return connection.makefile("rb").read().decode("latin-1")

    check("the page", get("/", peer.engine + ":80"), re.compile(
        r'HTTP/1.1 200.*<!--QDM>\n<veltraDeviceManagementPattern id=".+">\n<hostName>.+</hostName>\n<icon>/qdm_icon.png</icon>\n'
        f'.*<!QDM-->\n.*content="0; url=http://{peer.engine}:7380" />.*</html>\n', re.DOTALL))
    check("the icon", get("/QDM_ICON.PNG", peer.engine), re.compile(r"HTTP/1.1 200.*image/png.*\r\n\r\n\x89PNG.*", re.DOTALL))
    check("another path", get("/index.html", peer.engine), re.compile(r"HTTP/1.1 404.*Unknown Resource \(/index.html\)\s*", re.DOTALL))
    check("markup in the host's name", "<script>" in get("/", '"><script>'), False)


def announce(peer, count):
    """As many terminals as it takes, with addresses from the own one upwards. Channels begin at 1000."""
    group = Datagrams(peer, 4001)
    for _ in range(6):
        for terminal, first in enumerate(range(0, count, 200)):
            sources = [(n - first + 1, 0xEFC00000 + 1000 + n, b"Studio %d" % n, b"") for n in range(first, min(first + 200, count))]
            for chunk in range(0, len(sources), 8):
                group.send(advertisement(number_of(peer.own) + terminal, 1, len(sources), b"desk-%d" % terminal,
                                         sources[chunk:chunk + 8]), ADVERTISEMENTS, 4001)
                time.sleep(0.005)
        time.sleep(10)


def flood(peer, seconds):
    group, dice, end = Datagrams(peer, 0), random.Random(1), time.monotonic() + seconds
    while time.monotonic() < end:
        sources = [(dice.randrange(1000), 0xEFC00000 | dice.randrange(2**20), dice.randbytes(16), b"") for _ in range(8)]
        body = bytearray(advertisement(dice.randrange(2**32), 1, dice.choice([8, 65535]), dice.randbytes(32), sources))
        for _ in range(dice.choice([0, 0, 1, 20])):
            body[dice.randrange(len(body))] = dice.randrange(256)
        group.send(body, *dice.choice([(ADVERTISEMENTS, 4001)] * 6 + [(peer.engine, 4000), (CONTACTS, 2060)]))
        time.sleep(0.0005)
    check("still answers", Session(peer, login=False).ask("SET"), "SET SXCLK_PRIO:0")


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("engine")
    parser.add_argument("own")
    parser.add_argument("plays", nargs="+")
    parser.add_argument("--port", type=int, default=93)
    peer = parser.parse_args()
    plays = {play.__name__: play for play in (stranger, session, advertisements, allocation, gpio, web, announce, flood)}
    for play in peer.plays:
        print("---", play, flush=True)
        name, *numbers = play.split("=")
        plays[name](peer, *map(int, numbers))
        time.sleep(1)  # for the engine to notice that the sessions have ended
    return failures > 0


if __name__ == "__main__":
    sys.exit(main())
