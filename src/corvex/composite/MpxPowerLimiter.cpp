#include "corvex/composite/MpxPowerLimiter.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {

constexpr double kReference = 2 * (75.0 / 19) * (75.0 / 19);  // 0 dBr as a mean square times this is 1
constexpr size_t kSeconds = 60;
constexpr int kRampShift = 15;
constexpr double kLeastPower = 1e-9;
constexpr double kLeastProgrammeShare = 0.1;  // of the limit, however much pilot and RDS take

}  // namespace

void CMpxPowerLimiter::CMinuteMean::Add(double value) {
    if (values_.size() < kSeconds) {
        values_.push_back(value);
    } else {
        values_[next_] = value;
        next_ = (next_ + 1) % kSeconds;
    }
}

double CMpxPowerLimiter::CMinuteMean::Get() const {
    if (values_.empty()) return 0;
    return std::accumulate(values_.begin(), values_.end(), 0.0) / static_cast<double>(values_.size());
}

CMpxPowerLimiter::CMpxPowerLimiter() {
    volume_.SetRampShift(kRampShift);
}

void CMpxPowerLimiter::AddComposite(double sumOfSquares, int samples) {
    const std::lock_guard guard(energyLock_);
    sumOfSquares_ += sumOfSquares;
    samples_ += samples;
}

void CMpxPowerLimiter::OnSecond(const Settings& settings) {
    double sum = 0;
    int64_t samples = 0;
    {
        const std::lock_guard guard(energyLock_);
        sum = std::exchange(sumOfSquares_, 0);
        samples = std::exchange(samples_, 0);
    }
    if (samples == 0) return;
    const double power = sum / static_cast<double>(samples);
    const double carriers = (settings.pilot * settings.pilot + settings.rds * settings.rds) / 2;
    power_.Add(power);
    programmePower_.Add(std::max(0.0, power - carriers) / (gain_ * gain_));

    const double limit = std::pow(10, settings.limitDbr / 10) / kReference;
    const double forProgramme = std::max(limit - carriers, limit * kLeastProgrammeShare);
    const double present = std::max(programmePower_.Get(), kLeastPower);
    gain_ = settings.isOn ? std::min(1.0, std::sqrt(forProgramme / present)) : 1;
    volume_.SetGainLinear(static_cast<float>(gain_));
}

void CMpxPowerLimiter::Process(int32_t* const* programme, int frames) {
    volume_.Process(programme, 2, frames);
}

double CMpxPowerLimiter::GetPowerDbr() const {
    return 10 * std::log10(std::max(power_.Get(), kLeastPower) * kReference);
}
