#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

#include "corvex/BlockLimits.h"
#include "glisseo/loudness/Itu1770.h"
#include "glisseo/loudness/OverDetector.h"
#include "glisseo/mixing/ChannelRows.h"
#include "newframeworklib/audio/decoding/MpxDecoder.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/vis/meters/NfMeterSource.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CNfParameter;

// What the displays show.
struct LoudnessBars {
    struct Point {
        uint16_t momentary = 0, shortTerm = 0, integrated = 0;
        uint16_t colour = NfMeterColour::Amber;
    };
    Point input, composite;
};

// The page "Loudness" and its meters: how loud the programme has been since an operator's last reset, as it enters the
// local processor and as listeners get it; and whether the source clips. For the input's loudness in the status, which
// knows no reset, there is CInputMeter.
class CCorvexLoudness : private CNfParameterCallback, private CNfMeterSourceCallback {
public:
    void Declare(CNfBuilder& tree, int sampleRate);  // a page, and meters for the displays
    std::vector<CNfParameter*> GetMainItems() const;

    // --- Audio thread ---
    void WatchSource(const int32_t* const* source, int frames);  // before any gain, which would hide the clipping
    // Behind the input's gain and filter.
    void MeasureInput(const int32_t* const* programme, int frames) { input_.meter.Process(programme, 2, frames); }
    void MeasureComposite(const int32_t* composite, int frames);  // four samples for each, before any level control

    void UpdateStatus(int preEmphasisUs, platform::TickMs now);  // every 250 ms, on a maintenance timer

private:
    // A place where loudness is measured.
    struct Point {
        CItu1770 meter;
        CNfParameter *integrated = nullptr, *range = nullptr, *truePeak = nullptr;  // of the tree
        std::atomic<bool> isFed{false};
        int64_t samples = 0;  // of the timer, which looks whether there are more
    };

    void DeclareMeters(CNfBuilder& tree);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvexLoudness"; }
    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;

    Point input_, composite_;
    CNfParameter* over_ = nullptr;  // of the tree
    std::atomic<bool> isOver_{false};
    std::atomic<int> preEmphasisUs_{0};
    LoudnessBars bars_;  // of the vis thread

    // Of the audio thread.
    std::array<COverDetector, 2> overs_;
    CMpxDecoder decoder_;
    CChannelRows decoded_{2, kMaxBlockFrames};
};
