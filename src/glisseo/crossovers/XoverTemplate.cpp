#include "glisseo/crossovers/XoverTemplate.h"

namespace {

// The thresholds of all presets are tuned to these.
constexpr int kBandLevelFactors[][CXoverTemplate::kMaxBands] = {
    {5144, 6144},
    {4915, 4915, 4080},
    {3035, 3446, 5000, 2000},
    {2428, 4594, 3000, 3000, 2500},
    {2428, 3446, 2440, 2579, 2211, 1433},
    {2428, 3446, 2789, 3116, 2297, 1180, 962},
};

}  // namespace

void CXoverTemplate::SetCallback(CXover_Callback* callback, int type, int channel) {
    callback_ = callback;
    callbackType_ = type;
    channel_ = channel;
}

void CXoverTemplate::Init(int maximumBlock) {
    maximumBlock_ = maximumBlock;
    initialised_ = true;
}

void CXoverTemplate::Uninit() {
    initialised_ = false;
}

int CXoverTemplate::GetBandLevelFactor(int band) const {
    if (bandCount_ < kFewestBands || bandCount_ > kMaxBands || band < 0 || band >= kMaxBands) return 0;
    return kBandLevelFactors[bandCount_ - kFewestBands][band];
}

int CXoverTemplate::Call(CXover_CallbackRecord::Kind kind, float* samples, int count) const {
    if (!callback_) return 0;
    return callback_->OnXover({this, kind, samples, count, callbackType_, channel_});
}
