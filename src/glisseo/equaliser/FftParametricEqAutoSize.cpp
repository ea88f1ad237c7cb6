#include "glisseo/equaliser/FftParametricEqAutoSize.h"

#include <algorithm>
#include <cmath>

void CFftParametricEq_AutoSize::Init(const FftEqSettings& settings, std::span<const Size> sizes,
                                     CFftParametricEq_Callback* designCallback,
                                     CFftParametricEq_AutoSize_Callback* callback) {
    Uninit();
    settings_ = settings;
    designCallback_ = designCallback;
    callback_ = callback;
    SetBandCount(settings.bandCount);
    for (const Size& size : sizes) instances_.push_back({size, nullptr});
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

// Designed by Update, for the bands that it is meant for.
std::unique_ptr<CFftParametricEq> CFftParametricEq_AutoSize::Make(int order) const {
    FftEqSettings own = settings_;
    own.order = order;
    own.sampleRate = 0;
    auto equaliser = std::make_unique<CFftParametricEq>();
    equaliser->SetCallback(designCallback_);
    equaliser->Init(own);
    return equaliser;
}

void CFftParametricEq_AutoSize::Update() {
    if (instances_.empty()) return;
    const int lowestHz = GetLowestFrequencyHz();
    Instance* suited = &instances_.front();
    for (Instance& instance : instances_) {
        if (instance.size.belowHz > lowestHz) suited = &instance;
    }
    if (!suited->equaliser) suited->equaliser = Make(suited->size.order);
    CFftParametricEq* const chosen = suited->equaliser.get();
    chosen->bands = bands;
    chosen->SetSampleRate(settings_.sampleRate);
    chosen->Update();
    appliedBands_ = bands;
    if (chosen == current_) return;
    chosen->Reset();  // it still holds the audio of its last turn
    current_ = chosen;
    if (callback_) callback_->OnEqualiserChanged(*this);
}
