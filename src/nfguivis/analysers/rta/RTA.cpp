#include "nfguivis/analysers/rta/RTA.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "glisseo/math/SampleConversion.h"
#include "nfcommonlib/audio/samples/SampleScale.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace nfgui {
namespace {

constexpr int kOverlapOrder = 2;     // a frame is a quarter of the transform
constexpr float kBinsToRms = 0.57f;  // under a Hann window, with a sine's own bin at its amplitude

int CountFilterBands(const CEqBands& bands, bool isLight) {
    if (bands.GetBandsPerOctave() == 6) return isLight ? 34 : 32;
    return bands.GetBandsPerOctave() == 3 ? 16 : 80;
}

}  // namespace

CRTA::CRTA(int resolution, int sampleRate, bool isLight)
    : bands_(resolution),
      fftOrder_(isLight ? 11 : 12),
      binWidth_(std::ldexp(sampleRate, -fftOrder_)),
      filterBank_(bands_, CountFilterBands(bands_, isLight), sampleRate, fftOrder_ - kOverlapOrder, isLight),
      fft_(1 << fftOrder_),
      window_(fft_.GetLength()),
      samples_(window_.size()),
      windowed_(window_.size()),
      spectrum_(fft_.GetBinCount()),
      fill_(samples_.size() - (samples_.size() >> kOverlapOrder)),
      history_(static_cast<size_t>(kHistoryFrames) * GetBandCount()),
      sums_(GetBandCount()) {
    const double length = fft_.GetLength();
    for (int i = 0; i < fft_.GetLength(); ++i) {
        window_[i] = static_cast<float>((1 - std::cos(2 * std::numbers::pi * i / length)) * 2 / length);
    }
}

void CRTA::AddSamples(std::span<const int32_t> samples) {
    while (!samples.empty()) {
        const size_t count = std::min(samples.size(), samples_.size() - fill_);
        IntToFloat(samples.data(), &samples_[fill_], static_cast<int>(count), 1 / SampleFullScale(true));
        samples = samples.subspan(count);
        fill_ += count;
        if (fill_ == samples_.size()) OnFrame();
    }
}

void CRTA::OnFrame() {
    const size_t frameLength = samples_.size() >> kOverlapOrder;
    fill_ = samples_.size() - frameLength;
    filterBank_.Process(&samples_[fill_]);
    std::ranges::transform(samples_, window_, windowed_.begin(), std::multiplies());
    fft_.Forward(windowed_.data(), spectrum_.data());
    std::copy_n(&samples_[frameLength], fill_, samples_.begin());

    const std::span<float> newest = GetHistory(frameCount_), leaving = GetHistory(frameCount_ - averages_);
    for (int i = 0; i < GetBandCount(); ++i) {
        const bool hasFilter = i < filterBank_.GetBandCount();
        newest[i] = std::sqrt(hasFilter ? filterBank_.GetAmplitude(i) : AmplitudeFromBins(bands_.GetBand(i)));
        sums_[i] += static_cast<double>(newest[i]) - leaving[i];
    }
    ++frameCount_;
}

// A bin reaches half its width to either side, and counts as far as it lies in the band.
float CRTA::AmplitudeFromBins(const EqBand& band) const {
    const double from = band.lowerEdge / binWidth_ + 0.5;
    const double to = std::min(band.upperEdge / binWidth_ + 0.5, static_cast<double>(spectrum_.size()));
    double power = 0;
    for (double bin = std::floor(from); bin < to; ++bin) {
        power += std::norm(spectrum_[static_cast<size_t>(bin)]) * (std::min(bin + 1, to) - std::max(bin, from));
    }
    return kBinsToRms * static_cast<float>(std::sqrt(std::max(power, 0.0)));
}

// Frames before the first are silent.
std::span<float> CRTA::GetHistory(int64_t frame) {
    const size_t slot = (frame + kHistoryFrames) % kHistoryFrames;
    return std::span(history_).subspan(slot * sums_.size(), sums_.size());
}

void CRTA::SetAverages(int frames) {
    averages_ = std::clamp(frames, 1, kMostAverages);
    std::ranges::fill(sums_, 0);
    for (int age = 1; age <= averages_; ++age) {
        std::ranges::transform(sums_, GetHistory(frameCount_ - age), sums_.begin(), std::plus());
    }
}

std::vector<float> CRTA::GetLevels() const {
    const auto frames = static_cast<double>(std::clamp<int64_t>(frameCount_, 1, averages_));
    std::vector<float> levels;
    for (const double sum : sums_) {
        const double root = sum / frames;
        levels.push_back(std::max(static_cast<float>(GainToDb(root * root)), kSilenceDb));
    }
    return levels;
}

}  // namespace nfgui
