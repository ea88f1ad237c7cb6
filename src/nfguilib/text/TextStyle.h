#pragma once

// How a text lies in its box.
namespace nfgui {

enum class HorizontalAlign { Left = 0, Centre = 1, Right = 2 };
enum class VerticalAlign { Top = 0, Centre = 1, Bottom = 2 };

enum class TextLines {
    One,
    AsGiven,        // line feeds are honoured
    Wrapped,        // and a text without any is wrapped between its words
    AlwaysWrapped,  // idle: one with line feeds too
};

// What is done when none of its lengths has room.
enum class TextFit {
    Keep,               // nothing: it is cut off at the edge
    Shrink,             // it takes a smaller typeface
    Shorten,            // a line ends in "..."
    ShortenThenShrink,  // and takes a smaller typeface where not even that fits, or the box is too low
    ShrinkThenShorten,
};

enum class TextInk {
    Plain,
    WithAlpha,  // for a target whose alpha matters
    Inverting,  // turns the target's pixels into their opposite
    // Idle: with a halo of `outlineWidth` pixels. The text colour and the halo's, the background colour, then count as
    // Pixels, and the halo's alpha is its opacity.
    Outlined,
};

}  // namespace nfgui
