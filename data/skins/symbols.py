"""The strip of symbols, in the order of the enum SkinPicture.

A symbol is drawn around the origin, within 16 pixels of it, in one colour and with one stroke. It has to read when the
44 pixels of its cell are shown as 14.
"""

from canvas import BLACK, Box

COLOUR = 0xF0F4FF
STROKE = 4
STRIP_WIDTH = 1643
LEFT, RIGHT, UP, DOWN = 180, 0, -90, 90


def stroke(*points, closed=False):
    return lambda canvas, colour: canvas.line(points, colour, STROKE, closed)


def solid(*points):
    return lambda canvas, colour: canvas.line(points, colour, 2, filled=True)


def block(left, top, right, bottom):
    return lambda canvas, colour: canvas.fill(Box(left, top, right, bottom, 1.5), colour)


def dot(x, y, radius):
    return lambda canvas, colour: canvas.disc(x, y, radius, colour)


def arc(radius, start=0, end=360, x=0, y=0):
    return lambda canvas, colour: canvas.arc(x, y, radius, colour, STROKE, start, end)


def square(left, top, side):
    return stroke((left, top), (left + side, top), (left + side, top + side), (left, top + side), closed=True)


def symbol(*parts, **placement):
    def draw(canvas, colour):
        with canvas.placed(**placement):
            for part in parts:
                part(canvas, colour)
    return draw


def cut_out(*parts):
    def draw(canvas, colour):
        with canvas.erasing():
            symbol(*parts)(canvas, colour)
    return draw


TRIANGLE = solid((-5, -10), (6, 0), (-5, 10))
ARROW = symbol(stroke((-13, 0), (13, 0)), stroke((3, -10), (13, 0), (3, 10)))
CIRCLED_ARROW = symbol(dot(0, 0, 16), cut_out(stroke((-8, 0), (8, 0)), stroke((1, -7), (8, 0), (1, 7))))
FORWARD = symbol(solid((-13, -10), (0, 0), (-13, 10)), solid((1, -10), (14, 0), (1, 10)))
SKIP = symbol(solid((-10, -11), (6, 0), (-10, 11)), block(7, -12, 12, 12))
TURN = symbol(arc(12, 25, 305), solid((14, -14), (14, -3), (3, -3)))
TICK = stroke((-6, 0), (-2, 5), (6, -5))
BOX = square(-13, -13, 26)

SYMBOLS = [
    stroke((-11, 11), (11, 11)),
    square(-11, -11, 22),
    symbol(stroke((-11, -11), (11, 11)), stroke((11, -11), (-11, 11))),
    symbol(square(-12, -5, 17), stroke((-4, -12), (12, -12), (12, 4))),
    *(symbol(TRIANGLE, degrees=way) for way in (LEFT, RIGHT, UP, DOWN)),
    symbol(FORWARD, mirrored=True),
    FORWARD,
    symbol(SKIP, mirrored=True),
    SKIP,
    symbol(block(-10, -12, -3, 12), block(3, -12, 10, 12)),
    block(-11, -11, 11, 11),
    dot(0, 0, 12),
    symbol(arc(7.5, 185, 410, y=-6.5), stroke((4.8, -0.7), (0, 3.5), (0, 6)), dot(0, 13.5, 2.6)),
    symbol(BOX, TICK),
    BOX,
    TURN,
    symbol(TURN, scale=1.05),
    *(symbol(CIRCLED_ARROW, degrees=way) for way in (LEFT, RIGHT, UP, DOWN)),
    *(symbol(ARROW, degrees=way) for way in (LEFT, RIGHT, UP, DOWN)),
    symbol(arc(12.5, -52, 232, y=1.5), stroke((0, -14), (0, 0))),
    symbol(arc(13), dot(0, 0, 5)),
    symbol(solid((-15, 0), (-6, -11), (15, -11), (15, 11), (-6, 11)),
           cut_out(stroke((-1, -5), (9, 5)), stroke((9, -5), (-1, 5)))),
    symbol(stroke((0, -13), (0, 13)), stroke((-6, -13), (6, -13)), stroke((-6, 13), (6, 13))),
    symbol(stroke((-8, 0), (9, 0)), stroke((-1, -7), (-8, 0), (-1, 7))),
    symbol(stroke((13, -11), (13, 4), (-13, 4)), stroke((-5, -4), (-13, 4), (-5, 12))),
    symbol(stroke((-11, -11), (11, -11), (11, 14), (-11, 14), closed=True), block(-6, -16, 6, -6),
           stroke((-4, 0), (4, 0)), stroke((-4, 7), (4, 7))),
]

# Cells of 10 x 11 for the front panel: nothing, text cursor, tick, dot, two triangles, and a bar.
SMALL_SYMBOLS = """
..........................................................................################
...........#####..........................................................################
.............#..............#......................#......................################
.............#.............##......................##.....................################
.............#......#.....##.....###.....#######...###....................################
.............#......##...##.....#####.....#####....####...................################
.............#.......##.##......#####......###.....###....................################
.............#........###........###........#......##.....................################
.............#.........#...........................#......................################
...........#####..........................................................################
..........................................................................################
"""


def strip(colour):
    def draw(canvas):
        cell = canvas.height
        for index, drawing in enumerate(SYMBOLS):
            with canvas.placed((index + 0.5) * cell, cell / 2):
                drawing(canvas, colour)
    return draw


def unsmoothed_strip(canvas):
    with canvas.unsmoothed():
        strip(BLACK)(canvas)


def small_symbols(canvas):
    for y, row in enumerate(SMALL_SYMBOLS.split()):
        for x, mark in enumerate(row):
            if mark == "#":
                canvas.fill(Box(x, y, x + 1, y + 1), BLACK)


def pictures():
    return [
        ("symbols", (STRIP_WIDTH, 44), strip(COLOUR)),
        ("mono-symbols", (STRIP_WIDTH, 43), unsmoothed_strip),
        ("mono-small_symbols", (90, 11), small_symbols),
    ]
