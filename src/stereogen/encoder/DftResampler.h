#pragma once

#include <optional>

#include "platform/signal/RealFft.h"
#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"

class StereoEncoder;
struct ChainBlockRecord;

// Takes blocks between their outside length and the chain's, which is a power of two, through the spectrum: 5120
// samples at 48 kHz become 4096 at 38.4 kHz, and these 20,480 of the composite at 192 kHz. The windows of overlapped
// frames are applied on the way, so the outgoing frames only need adding up.
//
// One object serves one processing thread and one direction.
class DftResampler : public StGenModule {
public:
    static constexpr int kOutsideRowFloats = 25088;  // distance of the channels in frames outside the chain

    void Reset() override {}
    void bind(ScratchSet& scratch);

    // Before the first block and when the outside length changes, never on an audio thread. False when there is no
    // memory for the plan.
    [[nodiscard]] bool plan(int outside_length);

    // From the framework's input, which is used up, to chain rows. The records are those of the input as it comes, of
    // the input at the chain's decimation, and of the chain.
    void resample_in(const ChainBlockRecord& input, const ChainBlockRecord& decimated, const ChainBlockRecord& chain,
                     float* buffers, int channels, float* rows);

    // From chain rows to a frame of the composite, the same in two channels. The records are those of the chain, of the
    // chain at the composite's rate, and of the outgoing frame.
    void resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled,
                      const ChainBlockRecord& outgoing, const float* rows, StereoEncoder& encoder, bool use_quadrature,
                      float* frame);

protected:
    // Between the outside length and a power of two.
    void from_outside(float* samples, int order, float* row) const;
    void to_outside(float* samples, int order) const;
    static void weight(float* samples, const float* window, float scale, int count);

    ScratchSet* scratch_ = nullptr;
    SpectralBandFilter order_changer_;

private:
    std::optional<platform::CRealFft> dft_;  // of the outside length
};
