#include "glisseo/mixing/Delay.h"

#include <algorithm>
#include <bit>

void CDelay::SetSize(int maximum, int channels) {
    const int size = static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::max(maximum, 16))));
    lines_.assign(static_cast<size_t>(channels), {std::vector<int32_t>(static_cast<size_t>(size)), 0});
    mask_ = size - 1;
    delay_ = std::clamp(maximum, 0, mask_);
}

void CDelay::SetDelay(int delay) {
    delay_ = std::clamp(delay, 0, std::max(mask_, 0));
}

void CDelay::SetDelayGrowing(int delay) {
    if (delay > mask_) SetSize(delay + 1, std::max(static_cast<int>(lines_.size()), 1));
    SetDelay(delay);
}

void CDelay::SetSizeAndDelay(int delay, int channels) {
    if (delay > mask_ || channels != static_cast<int>(lines_.size())) SetSize(delay + 1, channels);
    SetDelay(delay);
}

void CDelay::Process(const int32_t* in, int32_t* out, int channel, int count) {
    if (channel >= static_cast<int>(lines_.size())) {
        if (in != out) std::copy_n(in, count, out);
        return;
    }
    if (reset_) {
        for (Line& line : lines_) std::fill(line.ring.begin(), line.ring.end(), 0);
        reset_ = false;
    }
    Line& line = lines_[static_cast<size_t>(channel)];
    int32_t* const ring = line.ring.data();
    const int mask = mask_, delay = bypass_ ? 0 : delay_;
    int position = line.position;
    for (int i = 0; i < count; ++i) {
        ring[position] = in[i];
        out[i] = ring[(position - delay) & mask];
        position = (position + 1) & mask;
    }
    line.position = position;
}

void CDelay::ProcessChannels(const int32_t* const* in, int32_t* const* out, int channels, int count) {
    channels = std::min(channels, static_cast<int>(lines_.size()));
    for (int c = 0; c < channels; ++c) Process(in[c], out[c], c, count);
}

void CDelay::ProcessAll(const int32_t* const* in, int32_t* const* out, int count) {
    ProcessChannels(in, out, static_cast<int>(lines_.size()), count);
}
