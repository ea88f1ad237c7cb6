#pragma once

#include <utility>

#include "stereogen/framework/Framework.h"
#include "stereogen/idle/encoder/OutputResampler.h"
#include "stereogen/idle/modules/OutputEmphasis.h"

class PelluxFeed;
class PelluxLink;

// Is told of the output, for the power limiter.
class OutputMeter {
public:
    virtual ~OutputMeter() = default;

    // The finished signal that the block's settings ask for, in order, on the collecting thread. 32768 is 100 %.
    virtual void MeterOutput(const FrameworkBlock& block, const float* left, const float* right, int count) = 0;
};

// The framework with all that BlockIdleSettings can ask for: outputs other than the composite, test signals, the
// MPX-over-IP link, a metered output, and the processed programme for the one who feeds it.
class IdleFramework : public Framework {
public:
    // All but the first two may be null.
    IdleFramework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks,
                  OutputMeter* meter = nullptr, PelluxLink* link = nullptr);
    ~IdleFramework() override;

    // A frame of programme in, one from behind the chain out. It comes T - 1 blocks later with T workers.
    std::complex<float> ExchangeFrame(std::complex<float> frame);

    // Whether a block has come back from the chain since the last call.
    bool TakeResultFlag() { return std::exchange(has_result_, false); }

private:
    struct Slot;

    std::unique_ptr<FrameworkSlot> MakeSlot() override;
    void MakeOutput(FrameworkSlot& slot) override;
    const float* JoinOutput(FrameworkSlot& slot) override;
    void ResetStreams() override;
    void Meter(Slot& slot);

    OutputMeter* const meter_;
    bool has_result_ = false;

    // Processing threads, one after the other.
    TestSignalSettings test_signal_settings_;
    TestSignalGenerator test_signals_{test_signal_settings_};
    EmphasisSettings output_emphasis_settings_;
    EmphasisFilter128k output_emphasis_{true, output_emphasis_settings_};
    const std::unique_ptr<PelluxFeed> link_feed_;

    // Collecting thread.
    Stream corrected_stream_, dry_stream_, feed_stream_;
    int corrected_blocks_ = 0;  // in a row
};
