#pragma once

#include <optional>

#include "platform/signal/RealFft.h"
#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"
#include "stereogen/modules/filters/TestSignalGenerator.h"

class EmphasisFilter;
class PelluxFeed;
class StereoEncoder;
struct ChainBlockRecord;

// Takes blocks between their outside length and the chain's, which is a power of two, through the spectrum: 5120
// samples at 48 kHz become 4096 at 38.4 kHz, and these 20,480 of the composite at 192 kHz. The windows of overlapped
// frames are applied on the way, so the outgoing frames only need adding up.
//
// One object serves one processing thread and one direction.
class DftResampler : public StGenModule {
public:
    static constexpr int kOutsideRowFloats = TestSignalGenerator::kOutsideRowFloats;

    // What happens on the way out besides the change of length.
    struct OutputStage {
        StereoEncoder* encoder = nullptr;  // given: the output is the composite, the same in all channels
        bool use_quadrature = false;       // of the composite
        PelluxFeed* link = nullptr;        // gets the composite's parts
        float gain = 1;                    // of the programme, not of pilot and RDS
        TestSignalGenerator* test_signals = nullptr;
        // These two work only where outside and chain have the same frame length.
        bool correct_response = false;
        EmphasisFilter* emphasis = nullptr;
    };

    void Reset() override {}
    void bind(ScratchSet& scratch);

    // Before the first block and when the outside length changes, never on an audio thread. False when there is no
    // memory for the plan; blocks that need it are silent then.
    [[nodiscard]] bool plan(int outside_length);

    // From the framework's input, which is used up, to chain rows. The records are those of the input as it comes, of
    // the input at the chain's decimation, and of the chain.
    void resample_in(const ChainBlockRecord& input, const ChainBlockRecord& decimated, const ChainBlockRecord& chain,
                     float* buffers, int channels, float* rows);

    // From chain rows to a frame in working, weighted for overlap-add. The records are those of the chain, of the input
    // at the chain's decimation, of the chain at the composite's rate, and of the outgoing frame. With response
    // correction or emphasis the corrected signal goes to output, and working holds the plain one.
    void resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& decimated,
                      const ChainBlockRecord& oversampled, const ChainBlockRecord& outgoing, const float* rows,
                      float* working, float* output, int channels, const OutputStage& stage);

private:
    bool is_planned(int outside_length) const { return dft_ && dft_->GetLength() == outside_length; }
    void stretch(const platform::CRealFft& from, const float* source, const platform::CRealFft& to, float* destination,
                 int kept_bins) const;
    void compose(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled, float* working,
                 const OutputStage& stage) const;
    void correct(const ChainBlockRecord& outgoing, const float* working, float* output, int channels,
                 const OutputStage& stage) const;

    ScratchSet* scratch_ = nullptr;
    SpectralBandFilter order_changer_;
    std::optional<platform::CRealFft> dft_;  // of the outside length
};
