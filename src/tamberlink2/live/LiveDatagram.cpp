#include "tamberlink2/live/LiveDatagram.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/LittleEndian.h"

namespace tamberlink2 {
namespace {

constexpr size_t kHeaderBytes = 16, kSampleBytes = 2;
constexpr int32_t kLargestSample = 1 << 25;  // the factors could fill the word; what follows has room for 12 dB

int RateOf(int code) {
    const bool isCdFamily = code == 11 || code == 22 || code == 44 || code == 88 || code == 176;
    return isCdFamily ? code * 44100 / 44 : code * 1000;
}

uint32_t MagicOf(std::span<const uint8_t> datagram) {
    return datagram.size() < sizeof(uint32_t) ? 0 : ReadLittleEndian<uint32_t>(datagram, 0);
}

}  // namespace

std::optional<LiveAudio> LiveAudio::Read(std::span<const uint8_t> datagram) {
    const uint32_t magic = MagicOf(datagram);
    if ((magic != kLiveAudio && magic != kLiveResentAudio) || datagram.size() < kHeaderBytes) return {};
    const LiveFormat format{RateOf(datagram[14]), datagram[9], ReadLittleEndian<uint16_t>(datagram, 10)};
    if (datagram[8] != kSampleBytes || format.rate == 0 || format.frames == 0) return {};
    if (format.channels == 0 || format.channels > kMaxChannels) return {};
    const size_t scaleBytes = kSampleBytes * format.channels, dataOffset = datagram[15];
    if (std::max(kHeaderBytes + scaleBytes, dataOffset + scaleBytes * format.frames) > datagram.size()) return {};
    return LiveAudio{.format = format,
                     .isResent = magic == kLiveResentAudio,
                     .timestamp = ReadLittleEndian<uint32_t>(datagram, 4),
                     .sequence = ReadLittleEndian<uint16_t>(datagram, 12),
                     .scales = datagram.subspan(kHeaderBytes, scaleBytes),
                     .samples = datagram.subspan(dataOffset, scaleBytes * format.frames)};
}

void LiveAudio::CopyChannel(int channel, int32_t* out) const {
    const int32_t scale = ReadLittleEndian<uint16_t>(scales, kSampleBytes * channel);
    for (int i = 0; i < format.frames; ++i) {
        const int32_t sample = ReadLittleEndian<int16_t>(samples, kSampleBytes * (channel * format.frames + i));
        out[i] = std::clamp(sample * scale, -kLargestSample, kLargestSample);
    }
}

bool IsLivePoll(std::span<const uint8_t> datagram) {
    return MagicOf(datagram) == kLivePoll;
}

std::array<uint8_t, 4> MakeLivePresence() {
    std::array<uint8_t, 4> bytes{};
    WriteLittleEndian<uint32_t>(bytes, 0, kLivePresence);
    return bytes;
}

std::array<uint8_t, 8> MakeLiveResendRequest(uint16_t first, uint16_t last) {
    std::array<uint8_t, 8> bytes{};
    WriteLittleEndian<uint32_t>(bytes, 0, kLiveResendRequest);
    WriteLittleEndian(bytes, 4, first);
    WriteLittleEndian(bytes, 6, last);
    return bytes;
}

}  // namespace tamberlink2
