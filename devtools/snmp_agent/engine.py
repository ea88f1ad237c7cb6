"""Plays the engine for prove.sh: a start package, two values, then keep-alives. With "flood" it sends a storm of alarms
and then rubbish."""
import os
import socket
import struct
import sys
import time


def package(kind, payload=b""):
    return bytes([len(payload), kind]) + payload


def integer(field, number):
    return struct.pack("<Hi", 0xA000 | field, number)


def text(field, content):
    return struct.pack("<HI", field, len(content) + 1) + content + b"\0"


alarm = package(63, text(1, b"/silence") + integer(2, 1))
agent, _ = socket.create_server(("127.0.0.1", 19226)).accept()
agent.sendall(package(61, integer(4, 1000)) + alarm + package(63, text(1, b"/preset") + text(3, b"Rock")))
if sys.argv[1:] == ["flood"]:
    agent.sendall(alarm * 200000 + os.urandom(100000))
else:
    for _ in range(60):
        agent.sendall(package(62))
        time.sleep(2)
