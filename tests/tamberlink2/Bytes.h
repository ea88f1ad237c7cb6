#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

using Bytes = std::vector<uint8_t>;

inline Bytes operator+(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Numbers of one width, lowest byte first.
inline Bytes Numbers(int width, const std::vector<int>& numbers) {
    Bytes bytes;
    for (const int number : numbers) {
        for (int i = 0; i < width; ++i) bytes.push_back(static_cast<uint8_t>(number >> 8 * i));
    }
    return bytes;
}

inline constexpr uint32_t kLoopback = 0x7F000001, kStranger = 0x7F000002;
