#include "audiointerface/BufSizeChoice.h"

#include <algorithm>
#include <bit>
#include <span>

#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/data/numbers/LittleEndian.h"

namespace audiointerface {
namespace {

constexpr size_t kStatusAt = 1, kLongestStatus = 63, kVerdictAt = 68;
constexpr float kMostCandidatePeak = 50, kInvalidMean = 1e8F;
constexpr int kFallbackSize = 2048;

constexpr int kUsualSizes[] = {441, 384, 480, 512};
constexpr int kMainSizes[] = {441, 384, 480, 512, 882, 960, 1024, 1764, 1920, 2048};
constexpr int kTinySizes[] = {48, 64, 80, 96};
constexpr int kSmallSizes[] = {48, 64, 80, 96, 128, 192, 240, 256};
constexpr int kLargeSizes[] = {2048, 1920, 1764, 1024, 960, 882};

struct Rule {
    std::span<const int> sizes;
    float mostPeak, mostMean;
};
// Tried in this order, until one of them finds a size.
constexpr Rule kMainRules[] = {{kUsualSizes, 10, 5}, {kUsualSizes, 20, 10}, {kMainSizes, 20, 10}, {kMainSizes, 30, 25}};
constexpr Rule kLowLatencyRules[] = {
    {kTinySizes, 10, 5}, {kSmallSizes, 10, 5}, {kSmallSizes, 20, 10}, {kSmallSizes, 30, 25}};
constexpr Rule kLargeRules[] = {{kLargeSizes, kMostCandidatePeak, kInvalidMean}};

enum class Prefer { EarlierSize, LessJitter };

// The candidates stand in the order of their jitter.
const BufSizeMeasurement* Pick(std::span<const BufSizeMeasurement> candidates, std::span<const Rule> rules,
                               Prefer prefer) {
    for (const Rule& rule : rules) {
        const BufSizeMeasurement* best = nullptr;
        auto bestPlace = rule.sizes.end();
        for (const BufSizeMeasurement& candidate : candidates) {
            const auto place = std::ranges::find(rule.sizes, candidate.size);
            const float mean = candidate.isValid ? candidate.meanJitter : kInvalidMean;
            if (place >= bestPlace || candidate.peakJitter > rule.mostPeak || mean > rule.mostMean) continue;
            if (prefer == Prefer::LessJitter) return &candidate;
            best = &candidate;
            bestPlace = place;
        }
        if (best) return best;
    }
    return nullptr;
}

}  // namespace

void ChooseBufSizes(std::vector<BufSizeMeasurement> measurements, DetectBufSizeResult& result) {
    std::erase_if(measurements, [](const BufSizeMeasurement& each) { return each.peakJitter >= kMostCandidatePeak; });
    std::ranges::stable_sort(measurements, {}, &BufSizeMeasurement::GetJitterSamples);
    const int shift = std::max(GetSampleRateShift(result.sampleRate), 0);
    const auto describe = [shift](const BufSizeMeasurement& each) {
        return DetectBufSizeResult::Size{each.peakJitter, each.isValid ? each.meanJitter : kInvalidMean,
                                         each.size << shift};
    };

    const BufSizeMeasurement* const main = Pick(measurements, kMainRules, Prefer::EarlierSize);
    result.verdict = main ? DetectBufSizeResult::kFound : DetectBufSizeResult::kNoGoodSize;
    if (!main) {
        result.main = describe(measurements.empty() ? BufSizeMeasurement{.size = kFallbackSize} : measurements.front());
        return;
    }
    result.main = describe(*main);
    if (const auto* const small = Pick(measurements, kLowLatencyRules, Prefer::LessJitter)) {
        result.lowLatency = describe(*small);
    }
    const BufSizeMeasurement* const large = Pick(measurements, kLargeRules, Prefer::LessJitter);
    if (large && large->size > main->size) result.large = describe(*large);
}

std::array<uint8_t, DetectBufSizeResult::kBytes> DetectBufSizeResult::ToBytes() const {
    std::array<uint8_t, kBytes> bytes{isDone};
    std::copy_n(status.begin(), std::min(status.size(), kLongestStatus), &bytes[kStatusAt]);
    size_t at = kVerdictAt;
    const auto append = [&](auto word) {
        WriteLittleEndian(bytes, at, std::bit_cast<uint32_t>(word));
        at += sizeof word;
    };
    append(verdict);
    for (const Size& size : {main, lowLatency, large}) {
        append(size.peakJitter);
        append(size.meanJitter);
        append(size.frames);
    }
    append(sampleRate);
    return bytes;
}

}  // namespace audiointerface
