#include "audiointerface/DeviceSettings.h"

#include <algorithm>
#include <iterator>

#include "nfcommonlib/text/StringHelpers.h"

namespace audiointerface {
namespace {

constexpr std::string_view kNoDeviceNames[] = {"", "Disable", "Disabled", "Off", "None", "(None)"};
constexpr uint32_t kChannelMasks[] = {0, 0x4, 0x3, 0, 0x33, 0, 0x60F, 0, 0x63F};  // by the number of channels
constexpr int kExtensionBytes = 22;

}  // namespace

bool IsNoDeviceName(std::string_view name) {
    return std::ranges::any_of(kNoDeviceNames, [name](std::string_view each) { return EqualNoCase(name, each); });
}

DeviceSampleType WaveFormat::GetSampleType() const {
    if (validBits == 16) return kInt16;
    if (validBits == 24) return containerBits == 24 ? kPackedInt24 : kInt24In32;
    return validBits == 32 ? kInt32 : kUnsupportedSamples;
}

WaveFormat BuildWaveFormat(int channels, int bits, int sampleRate, bool forceExtensible) {
    const int containerBits = (bits + 7) & ~7, blockAlign = channels * containerBits / 8;
    const bool isPlain = containerBits <= 16 && channels <= 2 && !forceExtensible;
    return {.formatTag = isPlain ? WaveFormat::kPcm : WaveFormat::kExtensible,
            .channels = channels,
            .sampleRate = sampleRate,
            .bytesPerSecond = sampleRate * blockAlign,
            .blockAlign = blockAlign,
            .containerBits = containerBits,
            .validBits = std::min(bits, 24),
            .extensionBytes = isPlain ? 0 : kExtensionBytes,
            .channelMask = channels >= 0 && channels < std::ssize(kChannelMasks) ? kChannelMasks[channels] : 0};
}

}  // namespace audiointerface
