#pragma once

#include "nfguipages/displays/views/analysers/VoDivAnalyser.h"
#include "nfguivis/analysers/rta/RtaManager.h"

namespace nfgui {

// The levels of a channel in fractions of an octave.
class CVoDivRTA : public CVoDivAnalyser {
public:
    int GetKind() const override;

private:
    void Configure(const CNfAudioChannel& channel) override;
    void ForgetSignal() override { rta_.Reset(); }
    void OnAudioBlockMono(std::span<const int32_t> samples) override { rta_.AddSamples(samples, Is24Bit()); }
    bool HasNews() const override { return rta_.HasNews(); }
    void PaintSignal(CBitmapDC& bitmap) override;

    CRtaManager rta_;
};

}  // namespace nfgui
