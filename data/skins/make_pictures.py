"""Draws the pictures of the GUI and of the product as PNG files. The build runs it (cmake/Pictures.cmake).

    make_pictures.py GROUP           lists the files of a group
    make_pictures.py GROUP FOLDER    draws them

Nothing here uses a font, a clock or a random number, so two runs give the same bytes. The skins light and stretch what
is drawn here: judge a change on the contact sheet (devtools/contact_sheet), never in a picture viewer.
"""

import pathlib
import sys

import brenn
import glisseo
import product
import signs
import symbols
from canvas import Canvas

GROUPS = {
    "gui": [brenn.pictures, glisseo.pictures, symbols.pictures, signs.pictures, product.gui_pictures],
    "engine": [product.engine_pictures],
    "lcd": [product.lcd_pictures],
}


def main(group, folder=None):
    for table in GROUPS[group]:
        for name, size, draw in table():
            if folder is None:
                print(f"{name}.png")
                continue
            canvas = Canvas(*size)
            draw(canvas)
            canvas.save(pathlib.Path(folder) / f"{name}.png")


if __name__ == "__main__":
    main(*sys.argv[1:])
