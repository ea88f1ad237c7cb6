"""Fails when a file of a library includes one of a higher floor, or stands on no floor at all.

check_floors.py LIBRARY FOLDER EXCLUDED FLOOR...      (see corvex_library in Modules.cmake)
"""
import os
import re
import sys

library, root, excluded, *floors = sys.argv[1:]
heights = {folder: height for height, floor in enumerate(floors) for folder in floor.split("+")}


def height_of(path):
    """The floor of the innermost listed folder around a file."""
    folder = os.path.dirname(path)
    if not folder:
        return heights.get(".")
    while folder and folder not in heights:
        folder = os.path.dirname(folder)
    return heights.get(folder)


def faults_of(path):
    height = height_of(path)
    if height is None:
        yield f"{path} stands on no floor"
        return
    with open(os.path.join(root, path), encoding="latin-1") as source:
        for header in re.findall(rf'#include "{library}/(.*)"', source.read()):
            if (height_of(header) or 0) > height:
                yield f"{path} includes {header}, which stands above it"


paths = [os.path.relpath(os.path.join(folder, name), root) for folder, _, names in os.walk(root) for name in names]
skipped = tuple(folder + "/" for folder in excluded.split(";") if folder)
sources = [path for path in sorted(paths) if path.endswith((".h", ".cpp")) and not path.startswith(skipped)]
sys.exit("\n".join(fault for path in sources for fault in faults_of(path)) or 0)
