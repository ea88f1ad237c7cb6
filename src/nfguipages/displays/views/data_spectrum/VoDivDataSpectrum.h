#pragma once

#include "newframeworklib/vis/data/NfVisData.h"
#include "newframeworklib/vis/data/NfVisDataSpectrum.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/displays/views/data_spectrum/DataSpectrumChoice.h"
#include "nfguipages/displays/views/data_spectrum/DataSpectrumMarks.h"
#include "nfguivis/analysers/spectrum/SpectrumLabels.h"
#include "nfguivis/analysers/spectrum/SpectrumV3.h"

namespace nfgui {

// A spectrum that the engine computes, such as that of a tuner, with the grid, colours and channel boxes that the
// engine asks for. It polls its two streams at each tick. Without a source, or too small, it is black and streams
// nothing.
class CVoDivDataSpectrum : public CVoDivDispObject, private CSpectrumV3_Callback, private CNfVisClientDataSpectrum {
public:
    int GetKind() const override { return eNfVis_DataSpectrum; }
    void OnParameter(CNfParameterCallback*, CNfParameter&, int kind) override;

private:
    void OnAttach() override;
    void OnDetach() override;
    void Redraw(bool present) override;
    void Paint(CBitmapDC& bitmap, const Rect& area) override;

    void Watch(CNfVisDataSpectrum* vis);
    void ChooseSource();
    void PollMarks(uint32_t time);
    void PollBins(uint32_t time);
    double GetSetting(const char* key, double missing) const;

    void Configure();
    void PlaceChannelStrip(SpectrumV3Settings& settings) const;
    SpectrumColours GetColours(int scheme) const;
    bool OnGrid(CSpectrumV3&, int gridKind) override;
    void AddGridLabels();
    void OnLabel(CSpectrumV3&, const SpectrumV3Label& label) override;
    void DrawChannelBoxes();
    void DrawTitle(CBitmapDC& bitmap) const;
    double GetSpanHz() const { return choice_.description.binCount * double{choice_.description.binWidthHz}; }
    int ColumnOf(double absoluteHz) const { return spectrum_.FrequencyToColumn(absoluteHz - marks_.offset); }

    CNfVisDataSpectrum* vis_ = nullptr;
    DataSpectrumChoice choice_;
    CNfVisDataClient bins_, metadata_;
    DataSpectrumMarks marks_;
    CSpectrumLabels labels_;
    CSpectrumV3 spectrum_{false};
    bool isHoldRestarting_ = true;
    bool isStale_ = false;
};

}  // namespace nfgui
