#pragma once

#include <memory>
#include <mutex>

#include "stereogen/rds/LiveValue.h"
#include "stereogen/rds/RdsClock.h"
#include "stereogen/rds/RdsGroupSequence.h"
#include "stereogen/rds/RdsModulator.h"
#include "stereogen/rds/RdsSettings.h"

class RdsEncoder;

// The RDS unit of one stereo generator: the operator's settings, the group encoder and the modulator. It is changed and
// asked through the operations of RdsInterface.h, from any thread; the stereo encoder's thread takes the samples.
class RdsGenerator {
public:
    explicit RdsGenerator(RdsClock clock = RdsSystemTime);
    ~RdsGenerator();
    RdsGenerator(const RdsGenerator&) = delete;
    RdsGenerator& operator=(const RdsGenerator&) = delete;

    void Reset();

    // The next sample of the carriers; the one place that moves the RDS data on.
    RdsSample NextSample() { return modulator.NextSample(status.source > 0); }

    // What follows is for RdsInterface.cpp.
    struct Status {
        LiveValue<int> enabled = -1;
        LiveValue<int> source = -1;
        LiveValue<int> externalState = -1;
        LiveValue<float> externalErrorRatio = 1.0f;
        LiveValue<float> stereoLevel = 0.0f;
        LiveValue<float> monoLevel = 0.0f;
    };

    std::mutex settingsMutex;  // for texts, EON slots and group sequence; never taken by the encoder
    RdsSettings settings;
    RdsGroupSequence groupSequence;  // as parsed from the settings
    Status status;
    const std::unique_ptr<RdsEncoder> encoder;
    RdsModulator modulator;
};
