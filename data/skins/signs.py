"""Single pictures that all skins share: the signs of message boxes, grips, batteries and cursors."""

from canvas import BLACK, WHITE, Box
from shapes import CHOSEN, LAMP_COLOURS
from symbols import COLOUR

_, _, RED, GREEN, BLUE = LAMP_COLOURS
SLATE = 0x7A8496


def confirm(canvas):
    tick = [(16, 54), (37, 76), (78, 27)]
    canvas.line(tick, BLACK, 17)
    canvas.line(tick, CHOSEN, 13)


def error(canvas):
    canvas.disc(100, 120, 94, 0xC4342B)
    canvas.line([(100, 70), (100, 128)], CHOSEN, 22)
    canvas.disc(100, 168, 13, CHOSEN)


def success(canvas):
    canvas.disc(104, 108, 94, 0x248C3E)
    canvas.line([(60, 112), (91, 143), (149, 77)], CHOSEN, 22)


def grip(*lengths):
    def draw(canvas):
        for length in lengths:
            canvas.line([(8 - length, 8), (8, 8 - length)], 0x12161D, 1.1)
            canvas.line([(9.4 - length, 8), (8, 9.4 - length)], 0xA8B2C4, 0.9)
    return draw


def target(canvas):
    for radius in (20, 12):
        canvas.arc(24, 24, radius, GREEN, 4)
    canvas.disc(24, 24, 5, GREEN)


def link_arrow(canvas):
    canvas.fill(canvas.inside(2, 7), WHITE)
    canvas.arc(31, 37, 18, BLUE, 6, 180, 270)
    canvas.line([(29, 10), (39, 19), (29, 28)], BLUE, 2, filled=True)


def keyboard(canvas):
    canvas.fill(canvas.inside(0, 3), 0x4A5466)
    for top in (3, 9):
        for left in range(3, 33, 6):
            canvas.fill(Box(left + 0.5, top, left + 5, top + 4.5, 1), 0x12161D)
    canvas.fill(Box(9.5, 15, 26, 18, 1), 0x12161D)


def battery(bars, charging=False):
    """Upright, with up to four bars."""
    def draw(canvas):
        colour = GREEN if charging else RED if bars <= 1 else COLOUR
        canvas.ring(Box(3, 8, 37, 70, 6), COLOUR, width=4)
        canvas.fill(Box(13, 2, 27, 10, 2), COLOUR)
        for bar in range(bars):
            canvas.fill(Box(10, 53 - 12.6 * bar, 30, 63 - 12.6 * bar, 1.5), colour)
        if charging:
            flash = [(24, 22), (12, 42), (19, 42), (16, 56), (28, 36), (21, 36)]
            canvas.line(flash, BLACK, 4, filled=True)
            canvas.line(flash, CHOSEN, 1, filled=True)
    return draw


def touch_cursor(canvas):
    canvas.disc(16, 16, 3, BLACK, 0.3)
    canvas.disc(16, 16, 2, WHITE, 0.5)


def ring_cursor(colour):
    def draw(canvas):
        canvas.disc(48, 48, 40, colour, 0.25)
        canvas.arc(48, 48, 40, BLACK, 7)
        canvas.arc(48, 48, 40, colour, 4)
    return draw


def pictures():
    return [
        ("confirm", (100, 100), confirm),
        ("error", (200, 240), error),
        ("success", (216, 212), success),
        ("disc", (64, 64), lambda canvas: canvas.disc(32, 32, 28, SLATE)),
        ("size_grip", (9, 9), grip(7.5, 3.5)),
        ("small_size_grip", (9, 9), grip(5)),
        ("target", (48, 48), target),
        ("link_arrow", (48, 47), link_arrow),
        ("keyboard", (36, 21), keyboard),
        *((f"battery-{bars}", (40, 72), battery(bars)) for bars in range(5)),
        *((f"battery-{4 + bars}", (40, 72), battery(bars, charging=True)) for bars in range(1, 5)),
        ("cursor-touch", (32, 32), touch_cursor),
        ("cursor-finger", (96, 96), ring_cursor(COLOUR)),
        ("cursor-help", (96, 96), ring_cursor(CHOSEN)),
    ]
