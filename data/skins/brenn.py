"""The default skin. Sizes and margins go with the table in src/nfguilib/skins/brenn/BrennTables.cpp.

The skin multiplies a face by 0.6 to 5.6, so its colour here is far darker than on the screen.
"""

from types import SimpleNamespace

from canvas import BLACK, Box, mix
from shapes import (CHOSEN, common_frames, cut_corners, divider, face, in_set, keys, layers, outlined, pointer, popup,
                    pressed_shadow, ring, states)

PALETTE = SimpleNamespace(
    face=0x161F2C,
    rim=0x7F93B2,
    panel=0x161A21,
    popup=0x232A36,
    popup_edge=0x6E809E,
    well=0x07090C,
    groove=0x12161D,
    ridge=0x7A8496,
    handle=0x3F597E,
    handle_pressed=0x4F6F9E,
    title=(0x26324A, 0x141C2A),
    inactive_title=(0x222936, 0x151A23),
    window=0x2A303B,
    window_edge=0x0B0E13,
)


def button(name, size, margin, radius, divider_column):
    """A face fills exactly the content rectangle. The skin lays the states over each other."""
    margins = (margin, margin, margin + 1, margin + 1)
    return states(name, size, {
        0: face(margins, radius, PALETTE.face),
        1: face(margins, radius, BLACK, grown=1),
        3: layers(ring(margins, radius, PALETTE.rim, 0.35),
                  divider(divider_column, margin + 1, margin + 2, PALETTE.rim, 0.35)),
        4: pressed_shadow(margins, radius),
        5: ring(margins, radius, CHOSEN, grown=1),
        6: ring(margins, radius, CHOSEN, grown=2, width=2),
    })


def window(title_height, band, radius, title=None):
    """The inside stays transparent, for the plate."""
    def draw(canvas):
        whole = canvas.inside()
        plate = canvas.inside((band, title_height if title else band, band, band))
        canvas.fill(whole, PALETTE.window, hole=plate)
        if title:
            canvas.fill_downwards(Box(0, 0, canvas.width, title_height), *title)
        if band > 2:
            canvas.ring(plate.grown(1), PALETTE.groove)
        # The lower corners lie outside the picture and stay square.
        shape = Box(0, 0, canvas.width, canvas.height * 2, radius)
        canvas.fill(whole.grown(canvas.height * 2), PALETTE.window_edge, hole=shape.grown(-1))
        canvas.ring(whole, PALETTE.window_edge)
        if radius:
            cut_corners(canvas, shape)
    return draw


def window_frame(size_class, size, title_height, band, radius):
    return states(f"window{size_class}", size, {
        0: window(title_height, band, radius, PALETTE.inactive_title),
        1: window(title_height, band, 0, PALETTE.title),
        2: window(title_height, band, radius, PALETTE.title),
        3: window(title_height, band, 0),
    })


def pictures():
    panel = outlined((1, 1, 2, 2), 4, PALETTE.panel)
    thumb = lambda colour: layers(face(1, 3, colour), ring(1, 3, PALETTE.rim, 0.35))
    menu = {8: popup(PALETTE.popup, PALETTE.popup_edge)}
    pointer_on, pointer_off = pointer(mix(PALETTE.rim, 0xFFFFFF, 0.4)), pointer(PALETTE.rim)
    return in_set("brenn", [
        *common_frames(PALETTE),
        *window_frame(0, (20, 29), 15, 3, 3),
        *window_frame(1, (28, 41), 21, 3, 4),
        *window_frame(2, (40, 57), 32, 6, 6),
        *window_frame(3, (60, 86), 48, 9, 9),
        *window_frame(4, (80, 114), 64, 12, 12),
        *states("bare_window", (32, 49), {3: window(0, 2, 0)}),
        *button("caption_button", (35, 23), 4, 4, 17),
        *button("large_button", (35, 23), 4, 4, 17),
        *button("medium_button", (33, 21), 3, 4, 16),
        *button("small_button", (31, 19), 2, 3, 15),
        *keys(plain=0x39414F, plain_pressed=0x232934, on=0x4F6F9E, on_pressed=0x334867, latched=0x46638D,
              latched_pressed=0x3A5376, preview=0x3F597E, rim=PALETTE.rim),
        *states("track", (12, 18), {0: face(0, 3, PALETTE.well)}),
        *states("thumb", (12, 18), {0: thumb(PALETTE.handle), 1: thumb(PALETTE.handle_pressed)}),
        *states("large_popup", (32, 20), menu),
        *states("medium_popup", (32, 20), menu),
        *states("small_popup", (32, 20), menu),
        *states("menu_item", (12, 11), {0: face(0, 3, PALETTE.handle)}),
        *states("panel", (30, 35), {0: panel, 1: panel, 3: layers(panel, ring((1, 1, 2, 2), 4, CHOSEN, grown=1))}),
        *states("plain_frame", (18, 18), {0: ring(0, 4, PALETTE.rim, 0.5)}),
        *states("pointer", (6, 6), {0: pointer_on, 1: pointer_on, 2: pointer_off, 3: pointer_off}),
    ])
