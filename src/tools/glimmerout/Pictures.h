#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "glimmerout/LcdCommands.h"

// The module's pictures: one grey byte for each pixel, row by row from the top.
namespace glimmerout {

Bytes ToGrey(std::span<const uint32_t> pixels, bool invert);  // the green channel

// Cut to the module's size, or filled up with black. None for a file that is no PNG picture.
std::optional<Bytes> ReadPicture(std::string_view png, bool invert);
std::string_view GetBootScreenPng();

// What the module is known to show, so that only rows that differ cross the slow line.
class CShownPicture {
public:
    struct Band {
        int firstRow, rowCount;
    };

    // Looks on from the end of the last band, so that a moving meter cannot keep the rows below it waiting.
    std::optional<Band> FindChange(const Bytes& picture);
    void Take(const Bytes& picture, Band band);  // the module has confirmed it
    void Forget(Band band);

    // Pixels have no checksum, so all rows are sent again in turn: a few with each call.
    void ForgetSomeRows();

private:
    std::array<Bytes, kLcdHeight> rows_;  // empty: not known
    int nextRow_ = 0, nextToForget_ = 0;
};

}  // namespace glimmerout
