#!/usr/bin/env python3
"""Listens to an audio set of an engine, with decoders that share no code with it.

    listen.py HOST[:PORT] SET lossless|lossy SECONDS [CLIENTS] [FILE]

SET is a key such as mpx_output. Tells what each client received. The first one's audio goes to FILE: raw 32-bit samples
when lossless, an Ogg file for ogginfo and oggdec when lossy.
"""
import array
import select
import struct
import sys
import time
from concurrent.futures import ThreadPoolExecutor

from remote_client import Link, item, items

SET_OPTIONS, CONTROL, NICAM, VORBIS_HEADER, VORBIS_DATA = 7, 8, 94, 97, 98
AUDIO_MODEL, FORMAT, LIST_MEMBERS, SET_NUMBER, SET_KEY = 800, 801, 851, 1004, 1007
SET_ITEMS = (1000, 1005, 1012, 1014)
FORMATS = {"lossless": 2, "lossy": 3}


def find_set(link, key):
    model = dict(link.snapshot)[AUDIO_MODEL]
    sets = [dict(items(form)) for number, form in items(model, [LIST_MEMBERS]) if number in SET_ITEMS]
    return {each[SET_KEY]: each[SET_NUMBER] for each in sets}[key]


def decode_chunk(chunk):
    """The frames of a lossless chunk, interleaved."""
    _, _, frames, count = struct.unpack_from("<4H", chunk)
    blocks = [struct.unpack_from(f"<HH{frames}h", chunk, 8 + i * (4 + 2 * frames)) for i in range(count)]
    return array.array("i", (block[1] * block[2 + i] >> 4 for i in range(frames) for block in blocks)).tobytes()


def packets_of(payload):
    at = 3
    while at < len(payload):
        end = at + 2 + int.from_bytes(payload[at:at + 2], "big")
        yield payload[at + 2:end]
        at = end


def ogg_page(number, flags, position, packets):
    lacing = b"".join(b"\xFF" * (len(packet) // 255) + bytes([len(packet) % 255]) for packet in packets)
    page = struct.pack("<4sBBqIIIB", b"OggS", 0, flags, position, 1, number, 0, len(lacing)) + lacing + b"".join(packets)
    crc = 0
    for byte in page:
        crc ^= byte << 24
        for _ in range(8):
            crc = (crc << 1) ^ (0x104C11DB7 if crc >> 31 else 0)
    return page[:22] + struct.pack("<I", crc) + page[26:]


def ogg_file(payloads):
    """The encoder has two modes, so a packet's second bit tells the size of its block."""
    identification, comment, setup, *audio = (packet for payload in payloads for packet in packets_of(payload))
    sizes = (1 << (identification[28] & 15), 1 << (identification[28] >> 4))
    pages = [ogg_page(0, 2, 0, [identification]), ogg_page(1, 0, 0, [comment, setup])]
    position = 0
    for i in range(1, len(audio)):
        position += sum(sizes[packet[0] >> 1 & 1] for packet in audio[i - 1:i + 1]) // 4
        packets = audio[:2] if i == 1 else [audio[i]]  # the first one alone gives no samples
        pages.append(ogg_page(len(pages), 4 if i == len(audio) - 1 else 0, position, packets))
    return b"".join(pages)


def main(address, key, format_name, seconds, clients="1", file=None):
    with ThreadPoolExecutor(3) as pool:  # the engine's limit of logins under way per address
        links = {link.socket: link for link in pool.map(Link, [address] * int(clients))}
    for link in links.values():
        link.send(SET_OPTIONS, item(FORMAT, FORMATS[format_name]))
        link.send(CONTROL, struct.pack(">HII", 1, find_set(link, key), 0xFFFFFFFF))
    first, kept, received = next(iter(links)), [], dict.fromkeys(links, 0)
    end = time.monotonic() + float(seconds)
    while (left := end - time.monotonic()) > 0:
        for ready in select.select(links, [], [], left)[0]:
            kind, payload = links[ready].receive()
            if kind in (NICAM, VORBIS_HEADER, VORBIS_DATA):
                received[ready] += len(payload)
                if file and ready is first:
                    kept.append(payload)
    rates = [count / float(seconds) for count in received.values()]
    print(f"{len(rates)} {format_name} of {key}: {min(rates):.0f} to {max(rates):.0f} bytes a second each")
    if file:
        with open(file, "wb") as output:
            output.write(ogg_file(kept) if format_name == "lossy" else b"".join(map(decode_chunk, kept)))


if __name__ == "__main__":
    if len(sys.argv) not in (5, 6, 7):
        sys.exit(__doc__)
    main(*sys.argv[1:])
