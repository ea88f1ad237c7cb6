#pragma once

#include <string_view>

#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// One of the pictures that the build draws from data/skins, with straight alpha; empty when there is none of that name.
// It is decoded at every call. Beside the skins' own there are:
//
//     mark                          the product's sign, 128 x 128
//     battery-0 .. battery-8        empty, four levels, the four levels while charging
//     logo-idle                     the status logo: at rest,
//     logo-active-0, logo-active-1  two phases of a signal,
//     logo-alarm-0, logo-alarm-1    and two of an alarm
//     cursor-touch                  a faint dot, 32 x 32
//     cursor-finger, cursor-help    rings for presentations, 96 x 96; the hot spot of all three is the centre
[[nodiscard]] CBitmapDC LoadPicture(std::string_view name);

}  // namespace nfgui
