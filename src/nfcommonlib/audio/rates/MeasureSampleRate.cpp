#include "nfcommonlib/audio/rates/MeasureSampleRate.h"

#include <algorithm>

namespace {

constexpr int kDefaultWindowBase = 44100;
constexpr double kTolerance = 1.05;
constexpr int kBlocksUntilDead = 10;
constexpr double kLongestSilenceMs = 500.0;
constexpr int64_t kStartGraceUs = 500000;
constexpr int64_t kShortGraceUs = 250000;

}  // namespace

void CMeasureSampleRate::Start(int windowBase, double nominalRate, int64_t nowUs) {
    measurement_.Configure(windowBase, true, nominalRate, kTolerance);
    startUs_ = nowUs;
    Stop();
    configured_ = true;
}

void CMeasureSampleRate::AddSamples(int samples, int64_t nowUs) {
    if (!configured_.exchange(true)) measurement_.Configure(kDefaultWindowBase, true, 0.0, kTolerance);
    lastBlockSamples_ = samples;
    lastBlockUs_ = nowUs == 0 ? 1 : nowUs;
    measurement_.AddBlock(samples, lastBlockUs_);
}

void CMeasureSampleRate::Stop() {
    lastBlockUs_ = 0;
    lastBlockSamples_ = 0;
    measurement_.Reset();
}

bool CMeasureSampleRate::IsAlive(int64_t nowUs) const {
    const int samples = lastBlockSamples_;
    const int64_t lastUs = lastBlockUs_;
    if (samples == 0 || lastUs == 0) return false;
    const double nominal = measurement_.GetNominalRate();
    const double rate = nominal == 0.0 ? 48000.0 : nominal;
    return (nowUs - lastUs) * 0.001 < std::min(samples / rate * 1000.0 * kBlocksUntilDead, kLongestSilenceMs);
}

bool CMeasureSampleRate::IsSignalLost(int64_t nowUs) const {
    return nowUs - startUs_ >= kStartGraceUs && !IsAlive(nowUs);
}

bool CMeasureSampleRate::IsSignalMissing(int64_t nowUs) const {
    return lastBlockUs_ == 0 || (nowUs - startUs_ > kShortGraceUs && !IsAlive(nowUs));
}

double CMeasureSampleRate::GetRate(int64_t nowUs) const {
    if (!IsAlive(nowUs)) return 0.0;
    const double slow = measurement_.GetSlowRate();
    return slow >= 0.1 ? slow : measurement_.GetFastRate();
}

double CMeasureSampleRate::GetJitter(int64_t nowUs) const {
    return IsAlive(nowUs) ? measurement_.GetDeviation() : 0.0;
}

double CMeasureSampleRate::GetJitterMax(int64_t nowUs) const {
    return IsAlive(nowUs) ? measurement_.GetJitterMax() : 0.0;
}

int GetSampleRateShift(int rateHz) {
    switch (rateHz) {
        case 11025:
        case 12000:
            return -2;
        case 44100:
        case 48000:
            return 0;
        case 88200:
        case 96000:
            return 1;
        case 128000:
        case 176400:
        case 192000:
            return 2;
        case 256000:
        case 300000:
        case 352800:
        case 384000:
            return 3;
        default:
            return -1;
    }
}
