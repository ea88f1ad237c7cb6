#!/usr/bin/env python3
"""Lists the functions that no shipped program links and that lie outside their library's idle/ folder.

    devtools/unlinked.py [--jobs N] [LIBRARY...]      without a name: a line for each library

It builds all programs once more, in build/unlinked, so that the linker can leave out each function by itself, and
compares what the libraries define with what the programs hold. The first time takes minutes.
"""
import argparse
import glob
import os
import re
import subprocess
import sys

ROOT = os.path.dirname(os.path.dirname(os.path.abspath(__file__)))
BUILD = os.path.join(ROOT, "build/unlinked")


def build(jobs):
    """Nothing is inlined, or a function that is used would be missing from the programs all the same."""
    configure = ["cmake", "--preset", "product", "-B", BUILD, "-DCMAKE_BUILD_TYPE=None", "-DCORVEX_TESTS=OFF",
                 "-DCMAKE_CXX_FLAGS=-O1 -fno-inline -ffunction-sections",
                 "-DCMAKE_EXE_LINKER_FLAGS=-Wl,--gc-sections", "-DCMAKE_MODULE_LINKER_FLAGS=-Wl,--gc-sections"]
    for command in configure, ["cmake", "--build", BUILD, "-j", str(jobs), "--target", "src/all"]:
        subprocess.run(command, cwd=ROOT, check=True, stdout=sys.stderr)


def functions_of(path):
    """The functions that a program or library defines, with their size in bytes."""
    listing = subprocess.run(["nm", "-S", "--defined-only", path], capture_output=True, text=True).stdout
    fields = (line.split() for line in listing.splitlines())
    return {field[3]: int(field[1], 16) for field in fields if len(field) == 4 and field[2] in "TtWw"}


def is_program(path):
    return os.path.isfile(path) and not path.endswith(".a") and open(path, "rb").read(4) == b"\x7fELF"


def is_ours(name):
    return not name.startswith(("_ZNSt", "_ZSt", "_ZNKSt", "_ZN9__gnu", "_ZThn", "_ZTv"))


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--jobs", type=int, default=os.cpu_count())
    parser.add_argument("libraries", nargs="*", metavar="LIBRARY")
    arguments = parser.parse_args()
    build(arguments.jobs)

    linked = set()
    for path in glob.glob(f"{BUILD}/src/**/*", recursive=True):
        if "CMakeFiles" not in path and is_program(path):
            linked.update(functions_of(path))
    for path in sorted(glob.glob(f"{BUILD}/src/**/lib*.a", recursive=True)):
        library = os.path.basename(path)[3:-2]
        if arguments.libraries and library not in arguments.libraries:
            continue
        functions = {name: size for name, size in functions_of(path).items() if is_ours(name)}
        at_home = set()
        for compiled in glob.glob(f"{os.path.dirname(path)}/CMakeFiles/{library}.dir/**/*.o", recursive=True):
            if re.search("[/_]idle[/_]", compiled):  # of a file, or of a folder that was compiled as one
                at_home.update(functions_of(compiled))
        idle = [name for name in functions if name not in linked and name not in at_home]
        share = sum(functions[name] for name in idle) / max(1, sum(functions.values()))
        print(f"{library}: {len(idle)} of {len(functions)} functions, {share:.1%} of the code")
        if arguments.libraries:
            names = subprocess.run(["c++filt"], input="\n".join(idle), capture_output=True, text=True).stdout
            print("\n".join(f"    {name}" for name in sorted(set(names.split("\n")))))


if __name__ == "__main__":
    main()
