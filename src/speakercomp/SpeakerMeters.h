#pragma once

#include <array>
#include <functional>

#include "newframeworklib/vis/meters/NfMeterSource.h"
#include "speakercomp/SpeakerCompInit.h"

namespace speakercomp {

// The block's bars: input, bass limiters, protection limiters, output.
class CSpeakerMeters : private CNfMeterSourceCallback {
public:
    // The function is called on the vis thread.
    void Declare(const SpeakerCompInit& init, std::function<speakercompMeterData()> read);

private:
    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;
    void OnMeterItem(CNfMeterDataItemSource* item) override;
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override;

    CNfVisMeters* meters_ = nullptr;
    std::function<speakercompMeterData()> read_;
    speakercompMeterData record_;
};

}  // namespace speakercomp
