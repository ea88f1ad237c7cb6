#!/usr/bin/env python3
"""Reads RadioText and its RadioText Plus tags back from a block file of rds_stream.

Group 3A names the group that carries the tags (application 4BD7). That group holds, after the sixteen bits of type, TP
and PTY, a toggle bit, a running bit and two tags: content type (6 bits), start (6), length less one (6, then 5).
"""
import sys

APPLICATION = 0x4BD7
CONTENT = {1: "title", 2: "album", 3: "track", 4: "artist", 29: "homepage"}


def read_groups(path):
    data = open(path, "rb").read()
    for i in range(0, len(data) - 11, 12):
        yield [data[k] | data[k + 1] << 8 for k in range(i, i + 12, 3)]


def main(path):
    text, flag, tag_group, shown = [" "] * 64, None, None, set()
    for _, b, c, d in read_groups(path):
        group = b >> 11
        if group == 4:
            if b >> 4 & 1 != flag:
                text, flag = [" "] * 64, b >> 4 & 1
            text[(b & 15) * 4:(b & 15) * 4 + 4] = [chr(x) for x in (c >> 8, c & 255, d >> 8, d & 255)]
        elif group == 6 and d == APPLICATION:
            tag_group = b & 31
        elif group == tag_group:
            bits = (b & 7) << 32 | c << 16 | d
            tags = [(bits >> 29 & 63, bits >> 23 & 63, bits >> 17 & 63), (bits >> 11 & 63, bits >> 5 & 63, bits & 31)]
            line = [f"toggle {b >> 4 & 1}", f"running {b >> 3 & 1}"]
            for content, start, length in tags:
                if content:
                    line.append(f"{CONTENT.get(content, content)} = {''.join(text[start:start + length + 1])!r}")
            if tuple(line) not in shown:
                print(", ".join(line))
                shown.add(tuple(line))


main(sys.argv[1])
