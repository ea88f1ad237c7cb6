#!/usr/bin/env python3
"""Keeps an engine busy until it is killed: UECP texts, FTP uploads, and garbage at every port that the engine has open.

    pests.py PID FTP_PASSWORD SONG.mp3
"""
import binascii
import ftplib
import itertools
import random
import re
import socket
import struct
import subprocess
import sys
import threading
import time

HOST, UECP_PORT, FTP_PORT = "127.0.0.1", 4001, 7321
# Garbage that begins well gets further.
OPENINGS = [b"", b"GET /", b"POST /status HTTP/1.1\r\nContent-Length: ", b"USER Vireo\r\n", b"\xfe", b"\x80\x60", b"VER\n",
            struct.pack("<I", 0x52776901)]


def open_ports(pid):
    lines = subprocess.run(["ss", "-Hlntup"], capture_output=True, text=True).stdout.splitlines()
    return [(line[:3], int(re.search(r":(\d+) ", line)[1])) for line in lines if f"pid={pid}," in line]


def throw_garbage(pid):
    for protocol, port in open_ports(pid):
        time.sleep(0.05)
        garbage = random.choice(OPENINGS) + random.randbytes(random.choice([0, 3, 20, 300, 1400, 30000]))
        with socket.socket(type=socket.SOCK_STREAM if protocol == "tcp" else socket.SOCK_DGRAM) as peer:
            peer.settimeout(2)
            if random.random() < 0.5:  # ends with a reset
                peer.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("ii", 1, 0))
            if peer.connect_ex((HOST, port)) == 0:
                peer.send(garbage)
                time.sleep(random.choice([0, 0, 0.3]))


def send_names(numbers):
    with socket.create_connection((HOST, UECP_PORT), 5) as peer:
        for number in itertools.islice(numbers, 10):
            message = b"\x02\0\0" + b"DAY%5d" % number
            frame = bytes([0, 0, 0, len(message)]) + message
            frame += struct.pack(">H", binascii.crc_hqx(frame, 0xFFFF) ^ 0xFFFF)
            peer.sendall(b"\xfe" + re.sub(rb"[\xfd-\xff]", lambda m: bytes([0xFD, m[0][0] - 0xFD]), frame) + b"\xff")
            time.sleep(2)


def upload(password, song):
    with ftplib.FTP(timeout=20) as ftp, open(song, "rb") as file:
        ftp.connect(HOST, FTP_PORT)
        ftp.login("Vireo", password)
        ftp.storbinary(f"STOR music_library/{random.randrange(5)}.mp3", file)


def repeat(pause_s, act, *arguments):
    told = set()
    while True:
        try:
            act(*arguments)
        except ftplib.all_errors as error:
            if str(error) not in told:
                print(f"{act.__name__}: {error}", flush=True)
            told.add(str(error))
        time.sleep(pause_s)


def main(pid, password, song):
    threading.Thread(target=repeat, args=(3, send_names, itertools.count()), daemon=True).start()
    threading.Thread(target=repeat, args=(20, upload, password, song), daemon=True).start()
    repeat(1, throw_garbage, pid)


if __name__ == "__main__":
    main(*sys.argv[1:])
