"""The few drawing operations that all pictures are made of. Colours are 0xRRGGBB, lengths are pixels."""

import contextlib
import math
from typing import NamedTuple

import cairo

BLACK = 0x000000
WHITE = 0xFFFFFF
MAGENTA = 0xFF00FF  # cut out of a window's shape


def channels(colour):
    return [(colour >> shift & 0xFF) / 255 for shift in (16, 8, 0)]


def mix(first, second, share):
    """The first colour for share 0, the second for 1."""
    mixed = [round(255 * (a + (b - a) * share)) for a, b in zip(channels(first), channels(second))]
    return mixed[0] << 16 | mixed[1] << 8 | mixed[2]


class Box(NamedTuple):
    """A rectangle with round corners, by its edges."""

    left: float
    top: float
    right: float
    bottom: float
    radius: float = 0

    def grown(self, by):
        radius = max(self.radius + by, 0) if self.radius else 0
        return Box(self.left - by, self.top - by, self.right + by, self.bottom + by, radius)

    def moved(self, x, y):
        return Box(self.left + x, self.top + y, self.right + x, self.bottom + y, self.radius)


class Canvas:
    def __init__(self, width, height):
        self.width, self.height = width, height
        self._surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, width, height)
        self._pen = cairo.Context(self._surface)
        self._pen.set_line_cap(cairo.LINE_CAP_ROUND)
        self._pen.set_line_join(cairo.LINE_JOIN_ROUND)
        self._pen.set_fill_rule(cairo.FILL_RULE_EVEN_ODD)

    def save(self, path):
        self._surface.write_to_png(str(path))

    def inside(self, margins=0, radius=0):
        """The picture less its margins: one for all sides, or left, top, right, bottom."""
        left, top, right, bottom = margins if isinstance(margins, tuple) else (margins,) * 4
        return Box(left, top, self.width - right, self.height - bottom, radius)

    @contextlib.contextmanager
    def placed(self, x=0, y=0, scale=1, degrees=0, mirrored=False):
        """Draws with the origin at x, y."""
        self._pen.save()
        self._pen.translate(x, y)
        self._pen.rotate(math.radians(degrees))
        self._pen.scale(-scale if mirrored else scale, scale)
        yield
        self._pen.restore()

    @contextlib.contextmanager
    def unsmoothed(self):
        with self.placed():
            self._pen.set_antialias(cairo.ANTIALIAS_NONE)
            yield

    @contextlib.contextmanager
    def erasing(self):
        with self.placed():
            self._pen.set_operator(cairo.OPERATOR_DEST_OUT)
            yield

    def fill(self, box, colour, alpha=1, hole=None):
        self._trace(box)
        if hole:
            self._trace(hole)
        self._pen.set_source_rgba(*channels(colour), alpha)
        self._pen.fill()

    def ring(self, box, colour, alpha=1, width=1):
        """A line along the inside of the box's edge."""
        self.fill(box, colour, alpha, hole=box.grown(-width))

    def fill_downwards(self, box, top_colour, bottom_colour):
        gradient = cairo.LinearGradient(0, box.top, 0, box.bottom)
        gradient.add_color_stop_rgb(0, *channels(top_colour))
        gradient.add_color_stop_rgb(1, *channels(bottom_colour))
        self._trace(box)
        self._pen.set_source(gradient)
        self._pen.fill()

    def disc(self, x, y, radius, colour, alpha=1):
        self.fill(Box(x - radius, y - radius, x + radius, y + radius, radius), colour, alpha)

    def line(self, points, colour, width, closed=False, filled=False):
        """Straight strokes with round ends and joins."""
        for point in points:
            self._pen.line_to(*point)
        if closed or filled:
            self._pen.close_path()
        self._pen.set_source_rgb(*channels(colour))
        if filled:
            self._pen.fill_preserve()
        self._pen.set_line_width(width)
        self._pen.stroke()

    def arc(self, x, y, radius, colour, width, start=0, end=360):
        """Degrees count clockwise from the right."""
        self._pen.new_sub_path()
        self._pen.arc(x, y, radius, math.radians(start), math.radians(end))
        self.line([], colour, width)

    def _trace(self, box):
        left, top, right, bottom, radius = box
        self._pen.new_sub_path()
        corners = ((right - radius, top + radius), (right - radius, bottom - radius),
                   (left + radius, bottom - radius), (left + radius, top + radius))
        for quarter, (x, y) in enumerate(corners):
            self._pen.arc(x, y, radius, (quarter - 1) * math.pi / 2, quarter * math.pi / 2)
        self._pen.close_path()
