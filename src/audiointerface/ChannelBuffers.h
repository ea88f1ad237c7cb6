#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "audiointerface/DeviceSettings.h"

namespace audiointerface {

// One buffer of 32-bit words for each channel, and the way between them and a device's interleaved buffer of as many
// frames. Samples of an unsupported type are left alone. Nothing but the constructor allocates.
class CChannelBuffers {
public:
    CChannelBuffers(int channels, int frames, DeviceSampleType type, bool samples24);

    int32_t* const* Get() const { return rows_.data(); }
    int GetFrames() const { return frames_; }

    void ReadFrom(std::span<const uint8_t> data);  // a device of more than 16 bits always gives 24-bit values
    void WriteTo(std::span<uint8_t> data);         // with dither from 24 bits to 16

private:
    template <class Sample, class Convert>
    void Interleave(std::span<uint8_t> data, Convert convert) const;

    const int channels_, frames_;
    const DeviceSampleType type_;
    const bool samples24_;
    std::vector<int32_t> samples_;
    std::vector<int32_t*> rows_;
    std::span<const uint8_t> dither_;
    size_t ditherPosition_ = 0;
};

}  // namespace audiointerface
