#pragma once

#include <optional>

#include "nfguipages/displays/views/analysers/VoDivAnalyser.h"
#include "nfguivis/analysers/AnalyserFeed.h"
#include "nfguivis/analysers/scope/Oscilloscope.h"
#include "nfguivis/analysers/scope/ScopeManagerV2.h"

namespace nfgui {

// The waveform of a channel, between two lines at a level that the operator or the audio set chooses. Samples wait in a
// queue for the next picture, so drawing never costs the trace a block.
class CVoDivOscilloscope : public CVoDivAnalyser {
public:
    int GetKind() const override;

private:
    void Configure(const CNfAudioChannel& channel) override;
    void ForgetSignal() override { samples_.emplace(); }
    void OnAudioBlockMono(std::span<const int32_t> samples) override { queue_.Put(samples, Is24Bit()); }
    bool HasNews() const override { return queue_.GetCount() > 0; }
    void PaintSignal(CBitmapDC& bitmap) override;
    double GetLineLevel(int side) const;

    CSampleQueue queue_;
    std::optional<CScopeManagerV2> samples_;
    COscilloscope screen_;
    double gain_ = 1, lineLevel_ = 1;  // factors
};

}  // namespace nfgui
