#pragma once

#include <cstdint>
#include <vector>

#include "bassstreaming/net/UrlRanking.h"
#include "bassstreaming/receiver/BassStreamRecv.h"
#include "newframeworklib/params/NfParameterFields.h"

namespace bassstreaming {

// What the block knows beyond its receiver.
struct StreamBlockStatus {
    StreamStatus status = StreamStatus::Idle;
    int sampleRate = 48000;
    bool isStandbyMode = false;
    bool hasAudioFlow = true;  // the engine asks for blocks
    bool showsSilence = false, isSilentTooLong = false;
    int silentS = 0;
    std::vector<UrlTestResult> urlTests = {};
};

struct StreamStatusLine {
    CStringAbbr title = {};
    uint32_t colour = kNfNoColour;
};

// From the top; all further lines are empty.
std::vector<StreamStatusLine> MakeStatusLines(const CBassStreamRecv& receiver, const StreamBlockStatus& block);

}  // namespace bassstreaming
