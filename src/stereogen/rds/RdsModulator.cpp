#include "stereogen/rds/RdsModulator.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;
constexpr int kPilotHz = 19000;
constexpr int kLowSubcarrierHz = 31250;
constexpr int kCyclesPerBit = 16;
constexpr int kMaxTableLength = 192000;
constexpr uint32_t kRingSamples = 262144;
constexpr double kLeastMeetingDistance = 0.003;  // about 1 degree

double CyclesApart(double phase, double other) {
    const double apart = phase - other;
    return std::abs(apart - std::round(apart));
}

}  // namespace

RdsModulator::RdsModulator(BitSource nextBit) : nextBit_(std::move(nextBit)), ring_(kRingSamples) {
    SetRate(192000);
}

void RdsModulator::SetRate(double rate) {
    const int reference = pilot31250_ ? kLowSubcarrierHz : kPilotHz;
    if (!(rate > 0) || (rate == rate_ && reference == reference_)) return;
    rate_ = rate;
    reference_ = reference;
    subcarrierAtReference_ = pilot31250_;
    phaseIncrement_ = reference / rate;

    table_.clear();
    tablePosition_ = 0;
    if (rate == std::floor(rate) && rate < 1e9) {
        const auto wholeRate = static_cast<int64_t>(rate);
        const int64_t length = wholeRate / std::gcd(wholeRate, int64_t{reference});
        int64_t previousCycle = -1;
        if (length <= kMaxTableLength) table_.reserve(length);
        for (int64_t i = 0; i < length && length <= kMaxTableLength; ++i) {
            const int64_t cycle = i * reference / wholeRate;
            const double phase = static_cast<double>(i * reference % wholeRate) / rate;
            table_.push_back({ComputeSample(phase), static_cast<int32_t>(cycle - previousCycle)});
            previousCycle = cycle;
        }
    }

    // The table's phases lie evenly on the circle, so one of them is always as near as half their distance.
    meetingDistance_ = kLeastMeetingDistance;
    if (!table_.empty()) meetingDistance_ = std::max(meetingDistance_, 0.51 / static_cast<double>(table_.size()));

    // A bit is one sine period, positive half first.
    const double samplesPerBit = std::round(kCyclesPerBit * rate / reference);
    symbolShape_.resize(std::max<size_t>(1, static_cast<size_t>(samplesPerBit)));
    for (size_t i = 0; i < symbolShape_.size(); ++i) {
        symbolShape_[i] = static_cast<float>(std::sin(kTwoPi * static_cast<double>(i) / samplesPerBit));
    }
    shapePosition_ = 0;
}

RdsSample RdsModulator::ComputeSample(double phase) const {
    const double angle = kTwoPi * phase;
    const double subcarrier = subcarrierAtReference_ ? angle : 2 * angle;
    return {.pilot = static_cast<float>(std::sin(angle)),
            .subcarrierSine = static_cast<float>(std::sin(subcarrier)),
            .carrier = static_cast<float>(std::sin(3 * angle)),
            .baseband = 0,
            .subcarrierCosine = static_cast<float>(std::cos(subcarrier)),
            .phase = static_cast<float>(phase)};
}

const RdsSample* RdsModulator::PeekExternal() const {
    const uint32_t read = ringRead_.load(std::memory_order_relaxed);
    return read == ringWritten_.load(std::memory_order_acquire) ? nullptr : &ring_[read % kRingSamples];
}

bool RdsModulator::MeetsOwnPhase(const RdsSample& external) const {
    return lastPhase_ < 0 || CyclesApart(lastPhase_ + phaseIncrement_, external.phase) <= meetingDistance_;
}

size_t RdsModulator::FindTablePosition(double phase) const {
    const auto nearest =
        std::ranges::min_element(table_, {}, [&](const TableEntry& e) { return CyclesApart(e.sample.phase, phase); });
    return static_cast<size_t>(nearest - table_.begin());
}

RdsSample RdsModulator::NextSample(bool externalSource) {
    RdsSample sample;
    const RdsSample* const external = PeekExternal();
    isExternal_ = external && (isExternal_ || MeetsOwnPhase(*external));
    if (isExternal_) {
        sample = *external;
        ringRead_.store(ringRead_.load(std::memory_order_relaxed) + 1, std::memory_order_release);
        phase_ = sample.phase;
        followsExternal_ = true;
        lastPhase_ = sample.phase;
        return sample;
    }
    if (followsExternal_ && !externalSource) {
        followsExternal_ = false;
        if (!table_.empty()) tablePosition_ = FindTablePosition(phase_);
    }
    if (!followsExternal_ && !table_.empty()) {
        if (++tablePosition_ == table_.size()) tablePosition_ = 0;
        const TableEntry& entry = table_[tablePosition_];
        CountCycles(entry.cycleStarts);
        sample = entry.sample;
    } else {
        phase_ += phaseIncrement_;
        const double wholeCycles = std::floor(phase_);
        phase_ -= wholeCycles;
        if (!followsExternal_) CountCycles(static_cast<int>(wholeCycles));
        sample = ComputeSample(phase_);
    }
    lastPhase_ = sample.phase;
    if (!outputEnabled_) {
        sample.carrier = 0;
    } else if (!externalSource) {
        sample.baseband = symbolShape_[shapePosition_] * symbolSign_;
        if (++shapePosition_ == symbolShape_.size()) shapePosition_ = 0;
    }
    return sample;
}

void RdsModulator::CountCycles(int cycles) {
    cyclesOfBit_ += cycles;
    if (cyclesOfBit_ < kCyclesPerBit) return;
    cyclesOfBit_ = 0;
    StartBit();
}

void RdsModulator::StartBit() {
    bool bit = false;
    if (!nextBit_(bit)) bit = false;
    symbol_ ^= bit;
    symbolSign_ = symbol_ ? 1.0f : -1.0f;
    shapePosition_ = 0;
}

void RdsModulator::PushExternalSample(const RdsSample& sample) {
    const uint32_t written = ringWritten_.load(std::memory_order_relaxed);
    if (written - ringRead_.load(std::memory_order_acquire) >= kRingSamples) return;
    ring_[written % kRingSamples] = sample;
    ringWritten_.store(written + 1, std::memory_order_release);
}
