#pragma once

#include <memory>
#include <mutex>

#include "nfcommonlib/threads/NfShared.h"
#include "stereogen/rds/RdsGroupSequence.h"
#include "stereogen/rds/RdsModulator.h"
#include "stereogen/rds/groups/RdsClock.h"
#include "stereogen/settings/RdsSettings.h"

class RdsEncoder;

// The RDS unit of one stereo generator: the operator's settings, the group encoder and the modulator. It is changed and
// asked through the operations of RdsInterface.h, from any thread; the stereo encoder's thread takes the samples.
class RdsGenerator {
public:
    explicit RdsGenerator(RdsClock clock = RdsSystemTime);
    ~RdsGenerator();
    RdsGenerator(const RdsGenerator&) = delete;
    RdsGenerator& operator=(const RdsGenerator&) = delete;

    // The next sample of the carriers; the one place that moves the RDS data on.
    RdsSample NextSample() { return modulator.NextSample(status.source > 0); }

    // What follows is for RdsInterface.cpp.
    struct Status {
        CNfShared<int> enabled = -1;
        CNfShared<int> source = -1;
        CNfShared<int> externalState = -1;
        CNfShared<float> externalErrorRatio = 1.0f;
        CNfShared<float> stereoLevel = 0.0f;
        CNfShared<float> monoLevel = 0.0f;
    };

    std::mutex settingsMutex;  // for texts, EON slots and group sequence; never taken by the encoder
    RdsSettings settings;
    RdsGroupSequence groupSequence;  // as parsed from the settings
    Status status;
    const std::unique_ptr<RdsEncoder> encoder;
    RdsModulator modulator;

    // --- Idle: no program switches these on ---
    void Reset();
};
