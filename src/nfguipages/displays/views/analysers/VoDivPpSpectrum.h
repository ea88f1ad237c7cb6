#pragma once

#include "nfguipages/displays/views/analysers/VoDivAnalyser.h"
#include "nfguivis/analysers/spectrum/SpectrumLabels.h"
#include "nfguivis/analysers/spectrum/SpectrumV3.h"

namespace nfgui {

// The spectrum of a channel on an even frequency axis. The grid of a composite marks the edges of its parts.
class CVoDivPpSpectrum : public CVoDivAnalyser, private CSpectrumV3_Callback {
public:
    int GetKind() const override;
    void AddContextMenuItems(CDropListItemList& menu, int firstCommand) override;
    void OnContextMenuCommand(int offset) override;

private:
    void Configure(const CNfAudioChannel& channel) override;
    void ChooseSpan(const CNfAudioChannel& channel, SpectrumV3Settings& settings) const;
    void ForgetSignal() override;
    void OnReset() override { spectrum_.SetHoldDelay(CSpectrumTraces::kStartHoldDelay); }
    void OnAudioBlockMono(std::span<const int32_t> samples) override { spectrum_.AddSamples(samples, Is24Bit()); }
    bool HasNews() const override { return spectrum_.HasNews(); }
    void PaintSignal(CBitmapDC& bitmap) override;

    bool OnGrid(CSpectrumV3& spectrum, int gridKind) override;
    void DrawRadioGrid();  // idle: no program here has a radio channel
    void OnLabel(CSpectrumV3& spectrum, const SpectrumV3Label& label) override { labels_.Draw(spectrum, label); }

    CSpectrumLabels labels_;
    CSpectrumV3 spectrum_{true};
};

}  // namespace nfgui
