#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

// The datagrams of Tamberlink, all little-endian.
namespace tamberlink2 {

enum LiveMagic : uint32_t {
    kLiveAudio = 0x52776901,
    kLiveResentAudio,
    kLivePoll,
    kLivePresence,       // to the sender
    kLiveResendRequest,  // likewise
};

struct LiveFormat {
    int rate = 0, channels = 0, frames = 0;  // Hz; frames in a datagram
    bool operator==(const LiveFormat&) const = default;
};

// A view of a received audio datagram: 16-bit samples, one channel after the other, each with a scale factor.
struct LiveAudio {
    static constexpr int kMaxChannels = 8;

    static std::optional<LiveAudio> Read(std::span<const uint8_t> datagram);  // none for all that cannot be played
    void CopyChannel(int channel, int32_t* out) const;                        // a factor of 256 gives 24 bits

    LiveFormat format;
    bool isResent = false;
    uint32_t timestamp = 0;
    uint16_t sequence = 0;
    std::span<const uint8_t> scales, samples;
};

bool IsLivePoll(std::span<const uint8_t> datagram);
std::array<uint8_t, 4> MakeLivePresence();
std::array<uint8_t, 8> MakeLiveResendRequest(uint16_t first, uint16_t last);

}  // namespace tamberlink2
