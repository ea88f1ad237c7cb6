#include "glisseo/equaliser/FftParametricEqAutoSize.h"

#include <algorithm>
#include <cmath>

void CFftParametricEq_AutoSize::Init(const FftEqSettings& settings, std::span<const Size> sizes,
                                     CFftParametricEq_Callback* designCallback,
                                     CFftParametricEq_AutoSize_Callback* callback) {
    Uninit();
    sampleRate_ = settings.sampleRate;
    callback_ = callback;
    SetBandCount(settings.bandCount);
    for (const Size& size : sizes) {
        FftEqSettings own = settings;
        own.order = size.order;
        own.sampleRate = 0;  // the long filters take a while to design, and most are never used
        auto equaliser = std::make_unique<CFftParametricEq>();
        equaliser->SetCallback(designCallback);
        equaliser->Init(own);
        instances_.push_back({size.belowHz, std::move(equaliser)});
    }
    Update();
}

void CFftParametricEq_AutoSize::Uninit() {
    current_ = nullptr;
    instances_.clear();
}

int CFftParametricEq_AutoSize::GetLowestFrequencyHz() const {
    int lowest = 0x3FFFFFFF;
    for (const FftEqBand& band : bands) {
        if (band.enabled && std::abs(band.gainDb) >= 0.001f)
            lowest = std::min(lowest, static_cast<int>(band.frequency));
    }
    return lowest;
}

void CFftParametricEq_AutoSize::Update() {
    if (instances_.empty()) return;
    const int lowestHz = GetLowestFrequencyHz();
    CFftParametricEq* chosen = instances_.front().equaliser.get();
    for (const Instance& instance : instances_) {
        if (instance.belowHz > lowestHz) chosen = instance.equaliser.get();
    }
    chosen->bands = bands;
    chosen->SetSampleRate(sampleRate_);
    chosen->Update();
    appliedBands_ = bands;
    if (chosen == current_) return;
    chosen->Reset();  // it still holds the audio of its last turn
    current_ = chosen;
    if (callback_) callback_->OnEqualiserChanged(*this);
}
