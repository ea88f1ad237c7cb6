#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "flashferry/firmware/Profile.h"

namespace flashferry {

// Firmware from an Intel hex file, cut into the pages of a chip's flash.
struct HexImage {
    struct Page {
        std::vector<uint8_t> bytes;  // a whole page; FF where the file has nothing
        int fill = 0;                // bytes from the file
    };

    std::map<uint16_t, Page> pages;  // by address; none after an error
    std::string error;
    int64_t fileBytes = 0, programBytes = 0;
    int lineCount = 0;
};

HexImage ParseHex(std::string_view text, const DeviceType& device);
HexImage LoadHexFile(const std::string& path, const DeviceType& device);

std::string FormatByteCount(int64_t count);  // "1,234 Bytes"

}  // namespace flashferry
