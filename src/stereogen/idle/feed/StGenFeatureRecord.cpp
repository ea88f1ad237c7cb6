#include "stereogen/idle/feed/StGenFeatureRecord.h"

#include <span>

#include "stereogen/feed/StGenState.h"

StGenFeatureRecord& StGenState::GetFeatures() {
    if (!features_) features_ = std::make_shared<StGenFeatureRecord>();
    for (TimeConstantModule& module : std::span(features_->time_constants).first(2)) {
        module.sample_rate = inputRate_;
        module.UpdateCoefficients();
    }
    return *features_;
}
