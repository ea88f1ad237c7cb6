#include "glisseo/dynamics/BassClipper.h"

#include <algorithm>

namespace {

struct Slope {
    int32_t coefficient;
    int order;
    int delay;  // samples; that of the filter's cascade at low frequencies
};

const Slope& SlopeOf(int kind) {
    static constexpr Slope kSlopes[] = {{150, 3, 77}, {200, 3, 57}, {250, 2, 31}};
    return kSlopes[kind == 2 || kind == 3 ? kind - 1 : 0];
}

}  // namespace

void CBassClipperFilter::Set(Kind kind, int32_t coefficient, int order) {
    kind_ = kind;
    coefficient_ = coefficient;
    order_ = std::clamp(order, 0, static_cast<int>(states_.size()));
}

void CBassClipperFilter::Process(int32_t* samples, int count) {
    constexpr int kExtraBits = 3;
    if (order_ == 0 || coefficient_ == 0) return;
    const std::span stages(states_.data(), static_cast<size_t>(order_));
    for (int32_t& sample : std::span(samples, static_cast<size_t>(count))) {
        int64_t value = int64_t{sample} << kExtraBits;
        for (int64_t& state : stages) {
            state += (coefficient_ * (value - state) + 4095) >> 12;
            value = kind_ == kLowPass ? state : value - state;
        }
        sample = static_cast<int32_t>((value + (1 << (kExtraBits - 1))) >> kExtraBits);
    }
}

CBassClipper::CBassClipper(int maximumBlock) : correction_(static_cast<size_t>(std::max(maximumBlock, 1))) {
    constexpr int kLongestDelay = 256;
    mainDelay_.SetSize(kLongestDelay);
    sideDelay_.SetSize(kLongestDelay);
}

void CBassClipper::SetMode(int /*sampleRate*/, int32_t level, int kind) {
    level_ = level;
    if (kind == kind_) return;
    if (kind_ == 0) {  // what the delays and the filter hold is old
        filter_.Reset();
        ResetState();
    }
    kind_ = kind;
    const Slope& slope = SlopeOf(kind);
    filter_.Set(CBassClipperFilter::kLowPass, slope.coefficient, slope.order);
    mainDelay_.SetDelay(slope.delay);
    sideDelay_.SetDelay(slope.delay);
}

int CBassClipper::DelayOf(int kind) {
    return kind == 0 ? 0 : SlopeOf(kind).delay;
}

void CBassClipper::ResetState() {
    mainDelay_.SetResetFlag();
    sideDelay_.SetResetFlag();
}

void CBassClipper::Process(const int32_t* input, const int32_t* sideInput, int32_t* output, int32_t* sideOutput,
                           int count) {
    const bool side = sideInput && sideOutput;
    if (kind_ == 0) {
        if (input != output) std::copy_n(input, count, output);
        if (side && sideInput != sideOutput) std::copy_n(sideInput, count, sideOutput);
        return;
    }
    const int maximum = static_cast<int>(correction_.size());
    for (int done = 0; done < count; done += maximum)
        ProcessPiece(input + done, output + done, std::min(maximum, count - done));
    if (side) sideDelay_.Process(sideInput, sideOutput, count);
}

void CBassClipper::ProcessPiece(const int32_t* input, int32_t* output, int count) {
    for (int i = 0; i < count; ++i)
        correction_[static_cast<size_t>(i)] =
            static_cast<int32_t>(int64_t{std::clamp(input[i], -level_, level_)} - input[i]);
    filter_.Process(correction_.data(), count);
    mainDelay_.Process(input, output, count);
    for (int i = 0; i < count; ++i)
        output[i] = static_cast<int32_t>(int64_t{output[i]} + correction_[static_cast<size_t>(i)]);
}
