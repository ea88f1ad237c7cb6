#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <utility>
#include <vector>

#include "corvex/BlockLimits.h"
#include "glisseo/loudness/Itu1770.h"
#include "glisseo/loudness/OverDetector.h"
#include "glisseo/mixing/ChannelRows.h"
#include "newframeworklib/audio/NfAudioClient.h"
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
//
// The composite is heard through its audio set, so that all listeners share one decoder.
class CCorvexLoudness : private CNfAudioClient, private CNfParameterCallback, private CNfMeterSourceCallback {
public:
    ~CCorvexLoudness() override { Disconnect(); }

    void Declare(CNfBuilder& tree, int sampleRate, CNfAudioSet& composite);  // a page, and meters for the displays
    std::vector<CNfParameter*> GetMainItems() const;

    // --- Audio thread ---
    void WatchSource(const int32_t* const* source, int frames);  // before any gain, which would hide the clipping
    // Behind the input's gain and filter.
    void MeasureInput(const int32_t* const* programme, int frames) { input_.meter.Process(programme, 2, frames); }
    // The level that the composite has at the end of the coming block; it doesn't count. The block begins at that of
    // the last one, which must not pass for a peak.
    void SetCompositeLevel(float factor) { compositeLevel_ = std::max(factor, std::exchange(endLevel_, factor)); }

    void UpdateStatus(platform::TickMs now);  // every 250 ms, on a maintenance timer
    float GetCompositeLufs() const;           // of the last 3 s

private:
    // A place where loudness is measured.
    struct Point {
        CItu1770 meter;
        CNfParameter *integrated = nullptr, *range = nullptr, *truePeak = nullptr;  // of the tree
        std::atomic<bool> isFed{false};
        int64_t samples = 0;  // of the timer, which looks whether there are more
    };

    void DeclareMeters(CNfBuilder& tree);

    void OnAudio(const int32_t* const* decoded, int channels, int frames) override;
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvexLoudness"; }
    void OnMeterRefresh(CNfVisMeters* meters, int phase) override;

    Point input_, composite_;
    CNfParameter* over_ = nullptr;  // of the tree
    std::atomic<bool> isOver_{false};
    LoudnessBars bars_;  // of the vis thread

    // Of the audio thread.
    std::array<COverDetector, 2> overs_;
    float compositeLevel_ = 1, endLevel_ = 1;
    CChannelRows decoded_{2, kMaxBlockFrames};
};
