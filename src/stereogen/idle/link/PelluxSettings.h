#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

// A text that can be copied and compared on an audio thread. What doesn't fit is cut off.
template <size_t kLongest>
class FixedText {
public:
    FixedText() = default;
    FixedText(const char* text) : FixedText(std::string_view(text)) {}
    FixedText(std::string_view text) { text.copy(characters_.data(), kLongest); }

    const char* c_str() const { return characters_.data(); }
    bool operator==(const FixedText&) const = default;

private:
    std::array<char, kLongest + 1> characters_{};
};

// What the owner asks of the MPX-over-IP link. Values named by a number go to the codec's setting of that number.
struct PelluxSettings {
    static constexpr int kDestinations = 100;

    struct Destination {
        bool in_use = false;
        FixedText<64> host;
        int32_t extra = -1;  // the owner's own; a change connects again
        int32_t port = 8854;
        bool operator==(const Destination&) const = default;
    };

    bool enable = false;
    int32_t mode = 3;
    std::array<Destination, kDestinations> destinations;
    bool high_mode = false, high_mode_option = false;  // from mode 3 on
    int32_t value19 = 32, value20 = 0;
    int32_t rate_0 = 320, rate_1 = 320, rate_high = 256;  // kbit/s in mode 0, in the others, and in the high mode
    float float5 = 0.5f;
    bool use_key = false;
    int32_t data_packets = 64, repair_packets = 4;  // 0 in either: no error correction
    bool rate_limit_on = true;
    int32_t margin = 100;  // kbit/s by which the limit lies above the total rate
    bool flag7 = false;
    int32_t value10 = -1;
    FixedText<256> text3;
    float float8 = 0.05f;
};
