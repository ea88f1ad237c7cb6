#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"

// Back to the operator's defaults, as after construction.

void RdsGenerator::Reset() {
    {
        std::lock_guard lock(settingsMutex);
        settings = RdsSettings();
        groupSequence = {};
    }
    encoder->Reset();
    modulator.ClearExternalSamples();
    status = Status();
}

void RdsEncoder::Reset() {
    const bool extendedMode = service.extendedMode;
    const bool translateTexts = service.translateTexts;
    service = RdsService();
    service.extendedMode = extendedMode;
    service.translateTexts = translateTexts;
    clockTimeEnabled = true;
    taTimeoutEnabled = false;
    taTimeoutBits_ = BitsOf(kDefaultTaTimeout);
    taBitsLeft_ = 0;
    customSequence = false;
    SetGroupSequence({});
    eon.Reset();
}

void EonGroupGenerator::Reset() {
    for (EonEntry& entry : entries_) {
        entry.Clear();
        entry.SwitchAllOn();
    }
    slots = {};
    enabled = false;
    filterPsn = false;
    burst_ = 0;
}

void RdsModulator::ClearExternalSamples() {
    ringRead_.store(ringWritten_.load());
}
