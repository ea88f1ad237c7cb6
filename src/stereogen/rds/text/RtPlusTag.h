#pragma once

#include <algorithm>
#include <array>
#include <string_view>

// A stretch of a RadioText that receivers may pick out: the title, the artist ... Content type is the index in
// RtPlusTags.
struct RtPlusTag {
    static constexpr int kMaxLength = 64;

    int start = -1;        // character position in the message
    int length = -1;       // characters
    bool changed = false;  // since it was last sent
    bool valid = false;
    std::array<char, kMaxLength> characters{};

    void Set(int position, std::string_view text) {
        start = position;
        length = static_cast<int>(std::min<size_t>(text.size(), kMaxLength));
        std::copy_n(text.begin(), length, characters.begin());
        valid = true;
    }
    std::string_view Text() const { return {characters.data(), static_cast<size_t>(std::max(length, 0))}; }
};

using RtPlusTags = std::array<RtPlusTag, 64>;
