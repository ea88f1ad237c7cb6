"""Takes the engine's place for prove.sh: a storm of alarms and then rubbish, four times, and at last a package that
never ends."""
import contextlib
import os
import socket
import struct
import time


def package(kind, payload=b""):
    return bytes([len(payload), kind]) + payload


def integer(field, number):
    return struct.pack("<Hi", 0xA000 | field, number)


def text(field, content):
    return struct.pack("<HI", field, len(content) + 1) + content + b"\0"


alarm = package(63, text(1, b"/CVX/io/alarm_input_silence") + integer(2, 1))
start = package(61, integer(4, 1000))
server = socket.create_server(("127.0.0.1", 19226))
for attack in [start + alarm * 200000 + os.urandom(100000)] * 4 + [start + b"\xff\x0f\xff\xff\x3f"]:
    with server.accept()[0] as agent, contextlib.suppress(OSError):
        agent.sendall(attack)
        time.sleep(2)
