"""The metal skin, and the same drawings in greys for the monochrome one. Sizes go with the tables in
src/nfguilib/skins/glisseo/GlisseoSkin.cpp and common/ThinLayout.cpp.

The skin darkens a face to about 0.7. Its dimmed captions are nearly black, so faces and panels are of a middle grey.
"""

from types import SimpleNamespace

from canvas import BLACK, WHITE, Box, mix
from shapes import (CHOSEN, common_frames, cut_corners, divider, face, in_set, keys, layers, opening, outlined,
                    pointer, popup, ring, states)

PALETTE = SimpleNamespace(
    face=0x6E6E6E,
    rim=0xE0E0E0,
    panel=0x545454,
    popup=0x888888,
    popup_edge=0x202020,
    well=0x101010,
    groove=0x262626,
    ridge=0xA0A0A0,
    track=0x242424,
    thumb=0x747474,
    window_edge=0x2A2A2A,
)

# The face of what is on, and the pointer on it at rest and pressed.
ACCENTS = {
    "green": (0x4A8A30, 0x225D01, 0x194601),
    "olive": (0x85822C, 0x5D5D01, 0x464601),
    "blue": (0x5278B4, 0x394E72, 0x223047),
}
GREY_ACCENT = (0x505050, 0x202020, 0x101010)

PRESSED_SHADE = 0.22


def pressed(colour):
    return mix(colour, BLACK, PRESSED_SHADE)


def button(name, size, radius, divider_column, accent):
    def look(colour):
        return layers(outlined(1, radius, colour, edge_alpha=0.6), ring(1, radius, PALETTE.rim, 0.2),
                      divider(divider_column, 2, 2, BLACK, 0.4))
    colours = {0: PALETTE.face, 1: pressed(PALETTE.face), 2: accent, 3: pressed(accent), 6: pressed(accent),
               9: mix(accent, PALETTE.face, 0.6), 10: PALETTE.face}
    return states(name, size, {state: look(colour) for state, colour in colours.items()})


def accented_frames(accent, pointer_on, pointer_pressed):
    pointer_colours = (0x929391, pointer_on, 0x7C7E7B, pointer_pressed)
    pointers = [pointer(colour, inset) for inset in (0, 1) for colour in pointer_colours]
    key_face, key_accent = mix(PALETTE.face, BLACK, 0.35), mix(accent, BLACK, 0.2)
    return [
        *button("large_button", (32, 20), 4, 16, accent),
        *button("medium_button", (24, 15), 3, 12, accent),
        *button("small_button", (16, 10), 2, 7, accent),
        *keys(plain=key_face, plain_pressed=pressed(key_face), on=key_accent, on_pressed=pressed(key_accent),
              latched=accent, latched_pressed=pressed(accent), preview=key_accent, rim=PALETTE.rim),
        *states("menu_item", (12, 11), {0: face(0, 3, mix(accent, BLACK, 0.55))}),
        *states("pointer", (6, 6), dict(enumerate(pointers))),
    ]


def window(title_row, radius):
    """A thin bevel. The line under the title lies in the middle piece, which a window without title leaves out."""
    def draw(canvas):
        shape = canvas.inside(0, radius)
        canvas.fill(Box(0, title_row - 1, canvas.width, title_row), BLACK, 0.45)
        canvas.fill(Box(0, title_row, canvas.width, title_row + 1), WHITE, 0.2)
        canvas.ring(shape.grown(-1), WHITE, 0.25)
        canvas.fill(canvas.inside(), PALETTE.window_edge, hole=shape.grown(-1))
        if radius:
            cut_corners(canvas, shape)
    return draw


def window_frame(size_class, size, title_row, radius):
    rounded = window(title_row, radius)
    return states(f"window{size_class}", size, {0: rounded, 1: window(title_row, 0), 2: rounded})


def thumb(name, size, margin, radius):
    look = lambda colour: layers(face(margin, radius, colour), ring(margin, radius, PALETTE.rim, 0.2))
    return states(name, size, {0: look(PALETTE.thumb), 1: look(mix(PALETTE.thumb, WHITE, 0.2)),
                               7: face(margin, radius, WHITE, grown=-1)})


def neutral_frames():
    panel = outlined(1, 4, PALETTE.panel)
    menu = popup(PALETTE.popup, PALETTE.popup_edge)
    return [
        *common_frames(PALETTE),
        *window_frame(0, (19, 27), 13, 3),
        *window_frame(1, (35, 52), 24, 5),
        *window_frame(2, (35, 52), 24, 5),
        *window_frame(3, (35, 65), 36, 6),
        *window_frame(4, (35, 77), 49, 7),
        *states("track", (16, 21), {0: face(0, 4, PALETTE.track)}),
        *states("small_track", (8, 10), {0: face(0, 2, PALETTE.track)}),
        *thumb("thumb", (12, 14), 0, 3),
        *thumb("small_thumb", (6, 7), 0, 1),
        *states("large_popup", (32, 18), {0: outlined(1, 4, PALETTE.face), 8: menu}),
        *states("medium_popup", (16, 9), {8: menu}),
        *states("panel", (17, 19), {0: panel, 1: panel, 3: layers(panel, ring(0, 5, CHOSEN))}),
    ]


def square_frames():
    """The monochrome skin stretches these from corners of one pixel."""
    field = {0: opening(1, 0), 8: layers(), 2: ring(0, 0, BLACK)}
    well = {0: outlined(1, 0, WHITE, edge_alpha=1)}
    return [*states("field", (31, 22), field), *states("small_field", (15, 11), field),
            *states("well", (17, 17), well), *states("small_well", (6, 6), well)]


def pictures():
    rows = in_set("glisseo", neutral_frames()) + in_set("mono", accented_frames(*GREY_ACCENT) + square_frames())
    for name, colours in ACCENTS.items():
        rows += in_set(name, accented_frames(*colours))
    return rows
