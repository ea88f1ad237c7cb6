#include "glisseo/rds/RdsDemod.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "glisseo/fft/FirDesign.h"
#include "glisseo/math/SineTable.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"
#include "platform/signal/TargetClones.h"

namespace {

using std::numbers::pi;

constexpr double kCarrierHz = 57000, kBandHz = 2400;
constexpr double kBasebandHz = 12000;  // about
constexpr double kCarrierCyclesPerSymbol = 48;
constexpr double kLoopHz = 10;  // of the carrier loop
constexpr int kSymbolsPerChoice = 100;
constexpr float kBetterInstant = 1.05f;  // how much stronger another instant must be
constexpr double kCycle = 4294967296.0;
constexpr size_t kStoredOutputs = 64;  // baseband samples until the mixer's buffers are moved down

constexpr platform::TickMs kDataMs = 1000, kPsMs = 3000, kRtMs = 30000;
constexpr platform::TickMs kClockMs = 150000;  // it comes once a minute, and one may be missed

struct Complex {
    float re, im;
};

using Lanes = float __attribute__((vector_size(64)));
constexpr int kLanes = sizeof(Lanes) / sizeof(float);

// Counts are multiples of the lanes.
CORVEX_TARGET_CLONES Complex Filter(const float* re, const float* im, const float* taps, int count) {
    Lanes sumRe = {}, sumIm = {};
    for (int i = 0; i < count; i += kLanes) {
        Lanes tap, x, y;
        std::memcpy(&tap, taps + i, sizeof(Lanes));
        std::memcpy(&x, re + i, sizeof(Lanes));
        std::memcpy(&y, im + i, sizeof(Lanes));
        sumRe += tap * x;
        sumIm += tap * y;
    }
    Complex sum{0, 0};
    for (int i = 0; i < kLanes; ++i) {
        sum.re += sumRe[i];
        sum.im += sumIm[i];
    }
    return sum;
}

}  // namespace

CRdsDemod::CRdsDemod() {
    SineTable::Get();
}

void CRdsDemod::SetRate(int rate) {
    rate_ = rate;
    decimation_ = static_cast<int>(std::lround(rate / kBasebandHz));
    nominalStep_ = static_cast<uint32_t>(kCarrierHz / rate * kCycle);
    // The stereo signal ends 4 kHz beside the carrier.
    const std::vector<double> taps = DesignFir(FirKind::LowPass, kLanes * decimation_ - 1, kBandHz / rate, 0);
    taps_.assign(taps.begin(), taps.end());
    taps_.push_back(0);  // a multiple of the lanes
    for (auto* buffer : {&inPhase_, &quadrature_})
        buffer->assign(taps_.size() + kStoredOutputs * static_cast<size_t>(decimation_), 0.0f);
    fill_ = taps_.size();
    untilOutput_ = decimation_;
    stepCorrection_ = power_ = 0;

    // A symbol is a cycle of a sine, upright or upside down.
    const double length = kCarrierCyclesPerSymbol / kCarrierHz * rate / decimation_;
    symbolLength_ = std::min(static_cast<int>(std::lround(length)), static_cast<int>(symbolTaps_.size()));
    for (size_t i = 0; i < static_cast<size_t>(symbolLength_); ++i)
        symbolTaps_[i] = static_cast<float>(std::sin(2 * pi * (static_cast<double>(i) + 0.5) / symbolLength_));
}

void CRdsDemod::Process(const int32_t* composite, int rate, int count) {
    if (rate < 2 * (kCarrierHz + kBandHz)) return;
    if (rate != rate_) SetRate(rate);
    const SineTable& table = SineTable::Get();
    for (int done = 0; done < count;) {
        const int piece = std::min(count - done, untilOutput_);
        const auto step = nominalStep_ + static_cast<uint32_t>(static_cast<int32_t>(stepCorrection_));
        for (int i = 0; i < piece; ++i) {
            const auto sample = static_cast<float>(composite[done + i]);
            inPhase_[fill_] = sample * table.cosine[phase_ >> 16];
            quadrature_[fill_] = -sample * table.sine[phase_ >> 16];
            ++fill_;
            phase_ += step;
        }
        done += piece;
        untilOutput_ -= piece;
        if (untilOutput_ > 0) break;

        untilOutput_ = decimation_;
        const size_t start = fill_ - taps_.size();
        const Complex sum = Filter(&inPhase_[start], &quadrature_[start], taps_.data(), static_cast<int>(taps_.size()));
        TakeBasebandSample(sum.re, sum.im);
        if (fill_ + static_cast<size_t>(decimation_) > inPhase_.size()) {
            for (auto* buffer : {&inPhase_, &quadrature_})
                std::copy(buffer->end() - static_cast<ptrdiff_t>(buffer->size() - start),
                          buffer->begin() + static_cast<ptrdiff_t>(fill_), buffer->begin());
            fill_ = taps_.size();
        }
    }
    if (isUnpublished_) Publish();
}

void CRdsDemod::TakeBasebandSample(float inPhase, float quadrature) {
    FollowCarrier(inPhase, quadrature);

    std::copy(recent_.begin() + 1, recent_.end(), recent_.begin());
    recent_.back() = inPhase;
    float value = 0;
    for (size_t i = 0; i < static_cast<size_t>(symbolLength_); ++i)
        value += symbolTaps_[i] * recent_[recent_.size() - static_cast<size_t>(symbolLength_) + i];

    symbolPhase_ += (nominalStep_ + stepCorrection_) * decimation_ / kCycle / kCarrierCyclesPerSymbol;
    if (symbolPhase_ >= 1) {
        symbolPhase_ -= 1;
        if (!symbolTaken_) TakeSymbol(value);  // samples and instants may just miss each other
        symbolTaken_ = false;
    }
    const int instant = std::min(static_cast<int>(symbolPhase_ * kInstants), kInstants - 1);
    strengths_[static_cast<size_t>(instant)].sum += std::abs(value);
    ++strengths_[static_cast<size_t>(instant)].count;
    if (instant >= instant_ && !symbolTaken_) TakeSymbol(value);
}

// Turns the oscillator until all of the signal lies in phase with it, or opposite.
void CRdsDemod::FollowCarrier(float inPhase, float quadrature) {
    const double basebandHz = static_cast<double>(rate_) / decimation_;
    const double power = static_cast<double>(inPhase) * inPhase + static_cast<double>(quadrature) * quadrature;
    power_ += (power - power_) * 0.005;
    if (power_ < 1e-3) return;
    const double angle = std::clamp(static_cast<double>(inPhase) * quadrature / power_, -1.0, 1.0);  // radians
    const double turn = 2 * pi * kLoopHz / basebandHz;  // natural frequency in radians a sample
    phase_ += static_cast<uint32_t>(static_cast<int64_t>(angle * 1.4 * turn / (2 * pi) * kCycle));
    stepCorrection_ += angle * turn * turn / (2 * pi) * kCycle / decimation_;
    const double limit = 2 * kLoopHz / rate_ * kCycle;
    stepCorrection_ = std::clamp(stepCorrection_, -limit, limit);
}

void CRdsDemod::TakeSymbol(float value) {
    symbolTaken_ = true;
    const bool symbol = value > 0;
    const bool bit = symbol != lastSymbol_;
    lastSymbol_ = symbol;
    if (++symbolsCounted_ == kSymbolsPerChoice) ChooseInstant();

    const bool isGroup = sync_.Push(bit);
    if (sync_.LastBlockWasGood()) lastGoodBlock_ = GetTickCountNonZero();
    if (isGroup && texts_.TakeGroup(sync_.GetWords(), GetTickCountNonZero())) isUnpublished_ = true;
}

// Symbols are read where they are strongest.
void CRdsDemod::ChooseInstant() {
    const auto mean = [this](int instant) {
        const Strength& strength = strengths_[static_cast<size_t>(instant)];
        return strength.count ? strength.sum / static_cast<float>(strength.count) : 0;
    };
    int best = instant_;
    for (int i = 0; i < kInstants; ++i)
        if (mean(i) > mean(best)) best = i;
    if (mean(best) > kBetterInstant * mean(instant_)) instant_ = best;
    strengths_.fill({});
    symbolsCounted_ = 0;
}

void CRdsDemod::Publish() {
    if (!publishedMutex_.TryLock("Publish")) return;  // with the next block then
    published_ = texts_.Get();
    publishedMutex_.Unlock();
    isUnpublished_ = false;
}

bool CRdsDemod::HasFreshData() const {
    const platform::TickMs last = lastGoodBlock_;
    return last != 0 && GetTickCountNonZero() - last <= kDataMs;
}

std::string CRdsDemod::GetPs() const {
    const CGrabSimpleCritSec grab(&publishedMutex_, "GetPs");
    return HasFreshData() && GetTickCountNonZero() - published_.psTime <= kPsMs ? published_.ps.data() : "";
}

std::string CRdsDemod::GetRt() const {
    const CGrabSimpleCritSec grab(&publishedMutex_, "GetRt");
    return HasFreshData() && GetTickCountNonZero() - published_.rtTime <= kRtMs ? published_.rt.data() : "";
}

bool CRdsDemod::GetClockTime(platform::SystemTime& time) const {
    const CGrabSimpleCritSec grab(&publishedMutex_, "GetClockTime");
    time = published_.clockTime;
    return published_.clockTick != 0 && HasFreshData() && GetTickCountNonZero() - published_.clockTick <= kClockMs;
}
