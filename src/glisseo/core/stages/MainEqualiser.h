#pragma once

#include <array>
#include <vector>

#include "glisseo/core/stages/CoreContext.h"
#include "glisseo/crossovers/XoverTemplate.h"
#include "glisseo/equaliser/FftParametricEq.h"
#include "glisseo/equaliser/GlisseoPeqPreview.h"

// The parametric equaliser before the bands. The crossovers call it on the samples that they are about to split:
// recursive sections for the low-latency one, a linear-phase filter for the other.
class CMainEqualiser : public CXover_Callback, private GlisseoPeqPreview_Sink {
public:
    enum CallbackType { kRecursive, kLinearPhase };

    explicit CMainEqualiser(const CCoreContext& context);

    // Designs the linear-phase filter, which takes too long for the audio thread.
    void Prepare(const GlisseoSettings& settings, const GlisseoMode& mode);
    void Configure();  // the recursive sections glide to their new shape
    void Settle();     // or take it at once

    void SetPreview(bool on) { preview_.SetEnabled(on); }  // any thread
    void FinishBlock(int count);

    int OnXover(const CXover_CallbackRecord& record) override;

private:
    struct Section {
        FftEqBand wanted, present;
        int ringing = 0;  // a flat section is skipped, but only once it has rung out: samples until then
        std::vector<CParametricEQ> channels;
    };

    void Design(int index, const FftEqBand& band);
    void ProcessChannel(Section& section, int channel, float* samples, int count) const;
    void OnPeqPreview(const float* samples, int count, int sampleRate) override;

    const CCoreContext& context_;
    std::array<Section, kMainEqSections> sections_;
    CFftParametricEq linearPhase_;
    GlisseoPeqPreview preview_;
};
