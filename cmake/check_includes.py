"""Fails when a library includes a header of one that it doesn't link, a lower floor one of a higher floor, or code that
runs one from a folder "idle". Such a folder stands on top of its library, or on the floor of the folder around it.

check_includes.py LIST      LIST has a line "folder|links|private links|excluded folders|floors" for each library
                            (see corvex_library in Modules.cmake)
"""
import os
import re
import sys


def is_idle(path):
    return "idle" in path.split("/")[:-1]


class Library:
    def __init__(self, line):
        self.folder, *lists = line.split("|")
        self.name = os.path.basename(self.folder)
        self.links, self.private_links, self.excluded, floors = (texts.split() for texts in lists)
        self.heights = {folder: height for height, floor in enumerate(floors) for folder in floor.split("+")}
        if floors:
            self.heights.setdefault("idle", len(floors))

    def height_of(self, path):
        """The floor of the innermost listed folder around a file."""
        folder = os.path.dirname(path)
        if not folder:
            return self.heights.get(".")
        while folder and folder not in self.heights:
            folder = os.path.dirname(folder)
        return self.heights.get(folder)

    def sources(self):
        skipped = tuple(folder + "/" for folder in self.excluded)
        paths = (os.path.relpath(os.path.join(folder, name), self.folder)
                 for folder, _, names in os.walk(self.folder) for name in names)
        return [path for path in sorted(paths) if path.endswith((".h", ".cpp")) and not path.startswith(skipped)]


def seen_by(library):
    """The names of the libraries whose headers it may use: what it links, and what that passes on."""
    seen, waiting = {library.name}, library.links + library.private_links
    while waiting:
        name = waiting.pop()
        if name in libraries and name not in seen:
            seen.add(name)
            waiting += libraries[name].links
    return seen


def faults_of(library):
    seen = seen_by(library)
    for path in library.sources():
        height = library.height_of(path)
        if library.heights and height is None:
            yield f"{library.name}/{path} stands on no floor"
            continue
        with open(os.path.join(library.folder, path), encoding="latin-1") as source:
            for other, header in re.findall(r'#include "(\w+)/(.*)"', source.read()):
                if other in libraries and other not in seen:
                    yield f"{library.name}/{path} includes {other}/{header}, but {library.name} does not link {other}"
                if other in libraries and is_idle(header) and not is_idle(path):
                    yield f"{library.name}/{path} includes {other}/{header}, but runs, while that is idle"
                elif other == library.name and library.heights and (library.height_of(header) or 0) > height:
                    yield f"{library.name}/{path} includes {header}, which stands above it"


with open(sys.argv[1]) as lines:
    libraries = {library.name: library for library in map(Library, lines.read().splitlines())}
sys.exit("\n".join(fault for library in libraries.values() for fault in faults_of(library)) or 0)
