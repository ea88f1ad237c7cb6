#pragma once

#include <atomic>
#include <memory>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguivis/analysers/AnalyserFeed.h"
#include "nfguivis/analysers/rta/RtaMeters.h"

namespace nfgui {

class CRTA;

// A real-time analyser with its thread and its picture. All but AddSamples runs on the owner's thread.
class CRtaManager {
public:
    CRtaManager();
    ~CRtaManager();

    // For slow machines: the option "rta_light_mode". It holds for the analysers that are configured afterwards.
    static void InitLightMode(std::string_view commandLine);

    void Configure(const RtaSettings& settings);  // the measurement goes on unless resolution or rate are new
    void Reset();                                 // the next Configure begins a new one
    void AddSamples(std::span<const int32_t> samples, bool is24Bit) { feed_.AddSamples(samples, is24Bit); }

    bool HasNews() const { return hasNews_; }  // since the last Paint
    void Paint(CBitmapDC& target);
    Rect GetPlot() const { return meters_.GetPlot(); }

private:
    void Analyse(std::span<const int32_t> samples);

    RtaSettings settings_;
    CRtaMeters meters_;
    CSimpleMutex lock_{"CRTA::mutex"};
    std::unique_ptr<CRTA> rta_;
    std::atomic<bool> hasNews_{false};
    CAnalyserFeed feed_;
};

}  // namespace nfgui
