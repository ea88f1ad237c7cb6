"""The shapes of frame pictures. Each function returns a drawing, which is called with the canvas.

A frame is stretched by repeating the last column and row of its top left corner (the nine-slice insets in the skin's
table), so every curve ends before them. The skins add gloss and shade themselves: shapes are flat.
"""

from canvas import BLACK, MAGENTA, WHITE, Box

LAMP_COLOURS = (0x0B0E13, 0xE0B020, 0xD83A30, 0x30B850, 0x3A80E0)
CHOSEN = 0xFFD84A


def layers(*drawings):
    def draw(canvas):
        for drawing in drawings:
            drawing(canvas)
    return draw


def face(margins, radius, colour, alpha=1, grown=0):
    return lambda canvas: canvas.fill(canvas.inside(margins, radius).grown(grown), colour, alpha)


def ring(margins, radius, colour, alpha=1, grown=0, width=1):
    return lambda canvas: canvas.ring(canvas.inside(margins, radius).grown(grown), colour, alpha, width)


def outlined(margins, radius, colour, edge=BLACK, edge_alpha=0.55):
    """A face with a line around it. The line is filled, so that no ground shows between the two."""
    return layers(face(margins, radius, edge, edge_alpha, grown=1), face(margins, radius, colour))


def divider(column, top, bottom, colour, alpha):
    """It stands in the middle piece, which only the three-part layout shows."""
    return lambda canvas: canvas.fill(Box(column, top, column + 1, canvas.height - bottom), colour, alpha)


def pressed_shadow(margins, radius):
    return lambda canvas: canvas.fill(canvas.inside(margins, radius).moved(-1, -1), BLACK, 0.6)


def cut_corners(canvas, shape):
    """A window's shape has no half-covered pixels."""
    with canvas.unsmoothed():
        canvas.fill(canvas.inside(-canvas.height * 2), MAGENTA, hole=shape)


def popup(colour, edge, radius=3):
    """Opaque all over, since it is a window."""
    def draw(canvas):
        shape = canvas.inside(0, radius)
        canvas.fill(canvas.inside(), edge)
        canvas.fill(shape.grown(-1), colour)
        cut_corners(canvas, shape)
    return draw


def separator(dark, light, upright=False):
    """An engraved line."""
    def draw(canvas):
        canvas.fill(canvas.inside((0, 0, 1, 0) if upright else (0, 0, 0, 1)), dark)
        lit = (canvas.width - 1, 0, 0, 0) if upright else (0, canvas.height - 1, 0, 0)
        canvas.fill(canvas.inside(lit), light, 0.6)
    return draw


def pointer(colour, inset=0):
    def draw(canvas):
        canvas.line([(inset, 6), (3, 1 + inset), (6 - inset, 6)], colour, 0.5, filled=True)
    return draw


def opening(margin, radius):
    """For a CTransparentFrame: opaque where the ground shows around a display."""
    return lambda canvas: canvas.fill(canvas.inside(), BLACK, hole=canvas.inside(margin, radius))


def states(frame, size, drawings):
    """Rows of a table of pictures, from a frame's drawings by state."""
    return [(f"{frame}-{state}", size, drawing) for state, drawing in drawings.items()]


def common_frames(palette):
    """The frames that have the same sizes in all skins."""
    plain = lambda radius: layers(outlined(1, radius, palette.face), ring(1, radius, palette.rim, 0.25))
    groove = lambda radius: layers(ring(0, radius, palette.groove), ring(1, radius - 1, palette.ridge, 0.35))
    edge = lambda radius: face(0, radius, BLACK)
    well = lambda radius: layers(face(0, radius, palette.well), ring(0, radius, palette.rim, 0.12))
    lamp = lambda colour: layers(outlined(1, 3, colour, edge_alpha=0.8), ring(1, 3, WHITE, 0.16))
    line = lambda upright: {0: separator(palette.groove, palette.ridge, upright)}
    return [
        *states("lamps", (17, 16), {state: lamp(colour) for state, colour in enumerate(LAMP_COLOURS)}),
        *states("field", (31, 22), {0: opening(1, 4), 8: edge(5), 2: ring(0, 5, CHOSEN)}),
        *states("small_field", (15, 11), {0: opening(1, 2), 8: edge(3)}),
        *states("box", (31, 22), {0: plain(4), 8: edge(5)}),
        *states("small_box", (15, 11), {0: plain(2), 8: edge(3)}),
        *states("large_face", (36, 22), {0: plain(4), 8: edge(5)}),
        *states("flat_key", (19, 12), {0: plain(3), 8: popup(palette.popup, palette.popup_edge)}),
        *states("well", (17, 17), {0: well(4)}),
        *states("small_well", (6, 6), {0: well(2)}),
        *states("edit_box", (15, 14), {0: layers(face((1, 1, 2, 2), 3, palette.well),
                                                 ring((1, 1, 2, 2), 3, palette.rim, 0.35))}),
        *states("separator", (11, 2), line(False)),
        *states("thick_separator", (48, 3), line(False)),
        *states("vertical_separator", (2, 11), line(True)),
        *states("thick_vertical_separator", (3, 48), line(True)),
        *states("thin_outline", (14, 12), {0: ring(0, 3, palette.groove)}),
        *states("outline", (14, 12), {0: groove(3)}),
        *states("thin_border", (33, 29), {0: groove(4)}),
        *states("border", (33, 30), {0: layers(ring(0, 5, palette.groove, width=2), ring(2, 3, palette.ridge, 0.35))}),
    ]


def keys(plain, plain_pressed, on, on_pressed, latched, latched_pressed, preview, rim):
    """The on-screen keyboard's keys."""
    key = lambda colour: layers(outlined(1, 2, colour), ring(1, 2, rim, 0.18), divider(10, 2, 2, rim, 0.35))
    colours = {0: plain, 1: plain_pressed, 2: on, 3: on_pressed, 8: preview, 9: on, 10: latched, 11: latched_pressed}
    return states("key", (19, 12), {state: key(colour) for state, colour in colours.items()})


def in_set(name, rows):
    return [(f"{name}-{picture}", size, drawing) for picture, size, drawing in rows]
