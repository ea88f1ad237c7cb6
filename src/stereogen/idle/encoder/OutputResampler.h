#pragma once

#include "stereogen/encoder/DftResampler.h"
#include "stereogen/idle/modules/TestSignalGenerator.h"

class EmphasisFilter;
class PelluxFeed;

// The way out for more than a composite: left and right, test signals, a corrected response, the MPX-over-IP link.
class OutputResampler : public DftResampler {
public:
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

    // From chain rows to a frame in working, weighted for overlap-add. The records are those of the chain, of the input
    // at the chain's decimation, of the chain at the composite's rate, and of the outgoing frame. With response
    // correction or emphasis the corrected signal goes to output, and working holds the plain one.
    void resample_out(const ChainBlockRecord& chain, const ChainBlockRecord& decimated,
                      const ChainBlockRecord& oversampled, const ChainBlockRecord& outgoing, const float* rows,
                      float* working, float* output, int channels, const OutputStage& stage);

private:
    void compose(const ChainBlockRecord& chain, const ChainBlockRecord& oversampled, float* working,
                 const OutputStage& stage) const;
    void correct(const ChainBlockRecord& outgoing, const float* working, float* output, int channels,
                 const OutputStage& stage) const;
};
