#include "glisseo/loudness/EbuGating.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int kAbsoluteGateCentiDb = -7000;

int Amplitude(int centiDb) {
    return static_cast<int>(DbToGain(centiDb / 100.0) * 8388608);
}

}  // namespace

CEbuIntegrator::CEbuIntegrator(int thresholdCentiDb) : thresholdAmplitude_(Amplitude(thresholdCentiDb)) {}

double CEbuIntegrator::GetLoudness() const {
    if (count_ == 0) return kLoudnessFloorDb;
    return PowerToDb(sum_ / static_cast<double>(count_) * std::exp2(-30));
}

CEbuLra::CEbuLra() : gates_(kGates) {}

void CEbuLra::Add(int centiDb) {
    const int tenths = centiDb / 10;
    const auto bin = static_cast<size_t>(std::clamp(-tenths, 0, kBins - 1));
    for (int i = 0; i < kGates; ++i) {
        if (-200 - 10 * i > tenths) continue;
        ++gates_[static_cast<size_t>(i)].bins[bin];
        ++gates_[static_cast<size_t>(i)].count;
    }
}

int CEbuLra::Histogram::FindPercentile(float share) const {
    const int rank = count - static_cast<int>(static_cast<float>(count) * share);
    if (rank < 2 || rank > count - 2) return -1;
    int total = 0;
    for (int i = 0; i < kBins; ++i) {
        total += bins[static_cast<size_t>(i)];
        if (total >= rank) return i;
    }
    return -1;
}

EbuLraResult CEbuLra::GetRange(int ungatedCentiDb) const {
    EbuLraResult result;
    const Histogram& gate = gates_[static_cast<size_t>(std::clamp(-(ungatedCentiDb / 100), 0, kGates - 1))];
    const int low = gate.FindPercentile(0.1f), median = gate.FindPercentile(0.5f), high = gate.FindPercentile(0.95f);
    const auto toDb = [](int bin) { return static_cast<float>(-bin) * 0.1f; };
    if (median >= 0) result.median = toDb(median);
    if (high >= 0) result.high = toDb(high);
    if (low >= 0) result.low = toDb(low);
    result.valid = low >= 0 && median >= 0 && high >= 0;
    if (result.valid) result.range = toDb(high - low);
    return result;
}

void CEbuLra::Clear() {
    std::fill(gates_.begin(), gates_.end(), Histogram());
}

void CEbuGating::Init(int stepsPerDb) {
    stepsPerDb_ = std::max(1, stepsPerDb);
    integrators_.clear();
    for (int i = 0; i <= 70 * stepsPerDb_; ++i)
        integrators_.emplace_back((i + 10 * stepsPerDb_) * (-100 / stepsPerDb_));
    Reset();
}

void CEbuGating::AddMomentary(int centiDb) {
    if (centiDb < kAbsoluteGateCentiDb) return;
    const int amplitude = Amplitude(centiDb);
    const float scaled = static_cast<float>(amplitude) / 256;
    for (CEbuIntegrator& integrator : integrators_)
        if (integrator.GetThresholdAmplitude() <= amplitude) integrator.Add(scaled * scaled);
    ++accepted_;
}

void CEbuGating::AddShortTerm(int centiDb) {
    if (centiDb >= kAbsoluteGateCentiDb) range_.Add(centiDb);
}

double CEbuGating::GetIntegrated() const {
    if (accepted_ < 5) return kLoudnessFloorDb;
    // The relative gate lies 10 dB below the ungated loudness, as the grid does below 0 dB.
    const auto ungated = static_cast<float>(integrators_.back().GetLoudness());
    const int gate = std::clamp(static_cast<int>(-(ungated * static_cast<float>(stepsPerDb_))), 0, 70 * stepsPerDb_);
    return integrators_[static_cast<size_t>(gate)].GetLoudness();
}

EbuLraResult CEbuGating::GetRange() const {
    if (integrators_.empty()) return {};
    return range_.GetRange(static_cast<int>(integrators_.back().GetLoudness() * 100));
}

void CEbuGating::Reset() {
    for (CEbuIntegrator& integrator : integrators_) integrator.Reset();
    range_.Clear();
    accepted_ = 0;
}
