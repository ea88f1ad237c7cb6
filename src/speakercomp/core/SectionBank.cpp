#include "speakercomp/core/SectionBank.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "glisseo/math/SampleConversion.h"
#include "nfcommonlib/data/numbers/NextRandom.h"

namespace speakercomp {
namespace {

constexpr double kFlatDb = 0.1;
constexpr double kNarrowestOctaves = 0.05;
// Short, so that the processor works on several sections at once instead of waiting for each one's feedback.
constexpr size_t kChunkSamples = 16;

// Channels must not share their dither, or it would add up in the room.
uint32_t NewSeed() {
    static std::atomic<uint32_t> count{0};
    return ++count * 2654435761U;
}

}  // namespace

double BandLevelDb(const PeakingBand& band) {
    return band.level * 0.36 - 18;
}

SectionDesign DesignPeaking(const PeakingBand& band, double gainDb, int sampleRate) {
    if (std::abs(gainDb) <= kFlatDb) return std::nullopt;
    const double hz = std::pow(1.0399991273253064, band.frequency);
    const double octaves = kNarrowestOctaves * std::pow(200.0, band.bandwidth / 255.0);
    EqSection<double> section;
    static_cast<void>(DesignEqSection(section, kEqPeaking, gainDb, hz, sampleRate, octaves, kNarrowestOctaves));
    return section;
}

CSectionBank::CSectionBank() : seed_(NewSeed()) {}

double CSectionBank::NextDither() {
    seed_ = NextRandom(seed_);
    return (static_cast<int>(seed_ >> 16) - 32767) / 32768.0;
}

void CSectionBank::Run(const EqSection<double>& section, EqHistory<double>& history, std::span<double> samples) {
    const EqSection<double> s = section;
    EqHistory<double> h = history;
    for (double& sample : samples) sample = h.Step(s, sample);
    history = h;
}

void CSectionBank::Process(std::span<const SectionDesign> designs, std::span<int32_t> samples) {
    std::array<size_t, kEqBands> active;
    size_t activeCount = 0;
    for (size_t i = 0; i < designs.size(); ++i) {
        if (designs[i]) {
            active[activeCount++] = i;
        } else {
            histories_[i] = {};
        }
    }
    if (activeCount == 0) return;

    std::array<double, kChunkSamples> buffer;
    for (size_t done = 0; done < samples.size(); done += kChunkSamples) {
        const std::span<double> chunk(buffer.data(), std::min(kChunkSamples, samples.size() - done));
        for (size_t i = 0; i < chunk.size(); ++i) chunk[i] = samples[done + i] + NextDither();
        for (const size_t i : std::span(active).first(activeCount)) Run(*designs[i], histories_[i], chunk);
        for (size_t i = 0; i < chunk.size(); ++i) samples[done + i] = SaturateToInt32(chunk[i]);
    }
}

}  // namespace speakercomp
