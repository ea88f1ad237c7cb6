#pragma once

#include <cstdint>
#include <vector>

class CNfBitmap;

// An icon file of 16 x 16 pixels, 1150 bytes. They are all zero without a picture that can be decoded.
std::vector<uint8_t> BuildFavicon(const CNfBitmap* picture);
