"""The product's mark, an open ring around three meter bars, and its name."""

from signs import RED, SLATE
from symbols import COLOUR

ACCENT = 0x8FB4F0
GROUND = 0x141C2A  # keeps the mark visible on a light desktop or in a browser's tab
BARS = (30, 56, 40)


def mark(ring=ACCENT, bars=COLOUR, heights=BARS, ground=GROUND):
    """Drawn in a square of 128, scaled to a little less than the canvas's height."""
    def draw(canvas):
        with canvas.placed(canvas.height / 32, canvas.height / 32, scale=canvas.height / 128 * 15 / 16):
            canvas.disc(64, 64, 64, ground)
            canvas.arc(64, 64, 52, ring, 14, 42, 318)
            for x, height in zip((44, 66, 88), heights):
                canvas.line([(x, 64 - height / 2 + 6), (x, 64 + height / 2 - 6)], bars, 13)
    return draw


def name(canvas):
    """The six letters as strokes, on a base line at 0 with small letters 32 high."""
    line = lambda *points: canvas.line(points, COLOUR, 7)
    arc = lambda x, y, radius, start=0, end=360: canvas.arc(x, y, radius, COLOUR, 7, start, end)
    arc(24, -23, 23.5, 45, 315)
    arc(68, -16, 16.5)
    line((99, 0), (99, -32))
    arc(114, -17, 15, 180, 280)
    line((127, -32), (141, 0), (155, -32))
    arc(181, -16, 16.5, 45, 360)
    line((165, -16), (197.5, -16))
    line((210, -32), (237, 0))
    line((237, -32), (210, 0))


def logo(canvas):
    mark()(canvas)
    with canvas.placed(114, 73, scale=1.09):
        name(canvas)


def gui_pictures():
    size = (64, 64)
    return [
        ("mark", (128, 128), mark()),
        ("logo-idle", size, mark(SLATE, SLATE)),
        ("logo-active-0", size, mark()),
        ("logo-active-1", size, mark(heights=(44, 34, 54))),
        ("logo-alarm-0", size, mark(RED)),
        ("logo-alarm-1", size, mark(0x4A1A18, SLATE)),
    ]


def engine_pictures():
    return [("product", (128, 128), mark()), ("logo", (384, 96), logo), ("device", (64, 64), mark())]


def boot_screen(canvas):
    """The LCD module shows the green channel alone."""
    mark(ring=COLOUR, ground=0)(canvas)
    with canvas.placed(76, 49, scale=0.66):
        name(canvas)


def lcd_pictures():
    return [("boot-screen", (244, 68), boot_screen)]
