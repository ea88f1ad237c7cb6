#include "glisseo/crossovers/XoverLowLatency.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

#include "glisseo/math/SampleConversion.h"

namespace {

constexpr int kLatency = 10;  // samples

struct Band {
    double lowHz;   // 0 in the lowest band
    double highHz;  // 0 in the highest band
    double gain;
};

constexpr Band kBands[][CXoverTemplate::kMaxBands] = {
    {{0, 144.0, 0.975}, {225, 0, -0.975}},
    {{0, 120.1, 0.975}, {166.6, 1350, -0.858}, {1875, 0, 0.975}},
    {{0, 35.7, 0.975}, {48.3, 232.5, -0.78}, {268.8, 3720, 0.936}, {5333.3, 0, -0.936}},
    {{0, 35.7, 1.053}, {49.6, 192.6, -0.78}, {232.4, 904.6, 0.78}, {1092.4, 4251.6, -0.78}, {6067.6, 0, 0.975}},
    {{0, 34.0, 1.0062},
     {46.5, 152.9, -0.78},
     {162.4, 534.8, 0.78},
     {568.3, 1871.5, -0.78},
     {1989, 6550.2, 0.78},
     {8441, 0, -1.014}},
    {{0, 34.0, 0.975},
     {47.2, 123.8, -0.78},
     {137.3, 359.5, 0.78},
     {398.4, 1042.6, -0.78},
     {1155.3, 3023.6, 0.78},
     {3350.3, 8768.5, -0.819},
     {10370.8, 0, 1.0296}},
};

const Band& GetBand(int bandCount, int band) {
    return kBands[bandCount - CXoverTemplate::kFewestBands][band];
}

// The lowest band is tuned a little differently at this rate.
double LowestEdge(int bandCount, int sampleRate) {
    if (sampleRate == 44100 && bandCount >= 4) return bandCount <= 5 ? 36.3 : 33.5;
    return GetBand(bandCount, 0).highHz;
}

// Rows of second-order sections, see BiquadRow.
struct Tables {
    std::array<BiquadRow, 2> denominators, numerators;
    int order = 0;

    // Numerator (1, b1, b2) times the gain over s^2 + damping s + square, with s = (1 - z^-1) / (1 + z^-1).
    void Add(double gain, double b1, double b2, double damping, double square) {
        const double a0 = 1 + damping + square;
        const auto row = static_cast<size_t>(order / 2);
        denominators[row] = {1, 0, 0, 1, 2 * (square - 1) / a0, (1 - damping + square) / a0};
        numerators[row] = {gain / a0, 0, 0, 1, b1, b2};
        order += 2;
    }
};

// Butterworth filters by the bilinear transform, exact at their edges.
Tables Design(const Band& band, double highHz, double sampleRate) {
    const auto warp = [sampleRate](double hz) {
        constexpr double kHighest = 0.45;  // of the sample rate
        return std::tan(std::numbers::pi * std::min(hz / sampleRate, kHighest));
    };
    constexpr double kDamping = std::numbers::sqrt2;
    Tables tables;
    if (band.lowHz == 0) {
        const double edge = warp(highHz);
        tables.Add(edge * edge, 2, 1, kDamping * edge, edge * edge);
    } else if (highHz == 0) {
        const double edge = warp(band.lowHz);
        tables.Add(1, -2, 1, kDamping * edge, edge * edge);
    } else {
        const double low = warp(band.lowHz), high = warp(highHz), width = high - low;
        // Each pole of the low-pass prototype becomes two.
        const std::complex<double> half = std::polar(width / 2, std::numbers::pi * 3 / 4);
        const std::complex<double> root = std::sqrt(half * half - low * high);
        for (const std::complex<double> pole : {half + root, half - root})
            tables.Add(width, 0, -1, -2 * pole.real(), std::norm(pole));
    }
    return tables;
}

}  // namespace

void CXover_LowLatency::Init(int maximumBlock) {
    maximumBlock = std::max(maximumBlock, 1);
    CXoverTemplate::Init(maximumBlock);
    bandCount_ = 0;
    noise_ = static_cast<uint32_t>(channel_ + 1) * 0x9E3779B9u;  // channels differ
    work_.assign(static_cast<size_t>(maximumBlock), 0);
    for (std::vector<float>& buffer : bandBuffers_) buffer.assign(static_cast<size_t>(maximumBlock), 0);
    filters_ = {};
    heldTopSamples_ = {};
    SetBands(5, 44100);
}

void CXover_LowLatency::Uninit() {
    CXoverTemplate::Uninit();
    work_ = {};
    bandBuffers_ = {};
    bandCount_ = 0;
}

void CXover_LowLatency::SetBands(int count, int sampleRate) {
    count = std::clamp(count, kFewestBands, kMaxBands);
    if (count == bandCount_ && sampleRate == sampleRate_) return;
    bandCount_ = count;
    sampleRate_ = sampleRate;
    topDelay_ = std::clamp((sampleRate + 24000) / 48000, 1, static_cast<int>(heldTopSamples_.size()));
    topPosition_ = 0;
    for (int b = 0; b < count; ++b) {
        const Band& band = GetBand(count, b);
        const Tables tables = Design(band, b == 0 ? LowestEdge(count, sampleRate) : band.highHz, sampleRate);
        filters_[static_cast<size_t>(b)].Load(tables.denominators.data(), tables.numerators.data(), 1, tables.order);
        SetBandGain(b, 1);
    }
}

void CXover_LowLatency::SetBandGain(int band, double gain) {
    if (band < 0 || band >= bandCount_) return;
    filters_[static_cast<size_t>(band)].SetGain(gain * GetBand(bandCount_, band).gain);
}

void CXover_LowLatency::NotifyCallback(int /*value*/) {
    Call(CXover_CallbackRecord::kNotification);
}

int CXover_LowLatency::GetLatency() const {
    return kLatency + Call(CXover_CallbackRecord::kLatency);
}

// Far below one step of an integer; keeps the filters out of denormal numbers.
void CXover_LowLatency::AddNoise(float* samples, int count) {
    for (int i = 0; i < count; ++i) {
        samples[i] += static_cast<float>(static_cast<int32_t>(noise_ & 0xFFFF) - 32768) * 0x1p-30f;
        noise_ = noise_ * 196314165 + 907633515;
    }
}

void CXover_LowLatency::ProcessFloat(float* input, float* const* bands, int count) {
    Call(CXover_CallbackRecord::kInput, input, count);
    AddNoise(input, count);
    for (int b = 0; b < bandCount_; ++b) filters_[static_cast<size_t>(b)].Process(input, bands[b], count);
    for (float& sample : std::span(bands[bandCount_ - 1], static_cast<size_t>(count))) {
        std::swap(sample, heldTopSamples_[static_cast<size_t>(topPosition_)]);
        if (++topPosition_ == topDelay_) topPosition_ = 0;
    }
}

void CXover_LowLatency::ProcessInt(const int32_t* input, int32_t* const* bands, int count) {
    if (!initialised_) return;
    std::array<float*, kMaxBands> buffers;
    for (size_t b = 0; b < buffers.size(); ++b) buffers[b] = bandBuffers_[b].data();
    for (int done = 0; done < count; done += maximumBlock_) {
        const int length = std::min(maximumBlock_, count - done);
        IntToFloat(input + done, work_.data(), length);
        ProcessFloat(work_.data(), buffers.data(), length);
        for (int b = 0; b < bandCount_; ++b) FloatToInt(buffers[static_cast<size_t>(b)], bands[b] + done, length);
    }
}
