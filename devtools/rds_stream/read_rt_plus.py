#!/usr/bin/env python3
"""Shows RadioText with its RadioText Plus tags, read from a block file of rds_stream.

Written from the tables of the RadioText Plus standard alone, as a check on the encoder: keep it free of the encoder's
code and ideas. Block files hold three bytes for each block: low byte, high byte, block number and error bits.
"""
import sys

RT_PLUS_AID = 0x4BD7

# RT content classes, by code.
CLASSES = {
    0: "DUMMY", 1: "ITEM.TITLE", 2: "ITEM.ALBUM", 3: "ITEM.TRACKNUMBER", 4: "ITEM.ARTIST", 5: "ITEM.COMPOSITION",
    6: "ITEM.MOVEMENT", 7: "ITEM.CONDUCTOR", 8: "ITEM.COMPOSER", 9: "ITEM.BAND", 10: "ITEM.COMMENT", 11: "ITEM.GENRE",
    12: "INFO.NEWS", 31: "STATIONNAME.SHORT", 32: "STATIONNAME.LONG", 33: "PROGRAMME.NOW", 34: "PROGRAMME.NEXT",
    35: "PROGRAMME.PART", 36: "PROGRAMME.HOST", 37: "PROGRAMME.EDITORIAL_STAFF", 39: "PROGRAMME.HOMEPAGE",
}


def bits(word, high, low):
    return (word >> low) & ((1 << (high - low + 1)) - 1)


def groups(data):
    blocks = []
    for at in range(0, len(data) - 2, 3):
        blocks.append(data[at] | data[at + 1] << 8)
        if len(blocks) == 4:
            yield blocks
            blocks = []


def tags(block2, block3, block4):
    """Content type, start marker and length marker of both tags."""
    first = (bits(block2, 2, 0) << 3 | bits(block3, 15, 13), bits(block3, 12, 7), bits(block3, 6, 1))
    second = (bits(block3, 0, 0) << 5 | bits(block4, 15, 11), bits(block4, 10, 5), bits(block4, 4, 0))
    return first, second


def main(path):
    radiotext, ab_flag, carrier, last = {}, None, None, None
    with open(path, "rb") as file:
        stream = file.read()
    for _, block2, block3, block4 in groups(stream):
        group_type, version_b = bits(block2, 15, 12), bits(block2, 11, 11)
        if (group_type, version_b) == (2, 0):
            if bits(block2, 4, 4) != ab_flag:
                radiotext, ab_flag = {}, bits(block2, 4, 4)
            segment = bits(block2, 3, 0) * 4
            for i, code in enumerate((block3 >> 8, block3 & 0xFF, block4 >> 8, block4 & 0xFF)):
                radiotext[segment + i] = chr(code)
        elif (group_type, version_b) == (3, 0) and block4 == RT_PLUS_AID:
            carrier = (bits(block2, 4, 1), bits(block2, 0, 0))
        elif (group_type, version_b) == carrier:
            state = (bits(block2, 4, 4), bits(block2, 3, 3), tags(block2, block3, block4))
            found = []
            for content, start, length in state[2]:
                text = "".join(radiotext.get(i, "\0") for i in range(start, start + length + 1))
                if content and "\0" not in text:
                    found.append(f"{CLASSES.get(content, content)}={text!r}")
            line = f"toggle {state[0]} running {state[1]}: " + ", ".join(found)
            if found and line != last:
                print(line)
                last = line


if __name__ == "__main__":
    main(sys.argv[1])
