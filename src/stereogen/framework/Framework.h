#pragma once

#include <array>
#include <complex>
#include <memory>
#include <utility>
#include <vector>

#include "platform/threads/Thread.h"
#include "stereogen/base/FrameworkGeometry.h"
#include "stereogen/base/StGenStage.h"
#include "stereogen/base/buffers/CompositeRing.h"
#include "stereogen/base/buffers/OverlapAdder.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/modules/filters/EmphasisFilter.h"
#include "stereogen/modules/filters/TestSignalGenerator.h"
#include "stereogen/settings/BlockSettings.h"

class PelluxFeed;
class PelluxLink;
class QuillonExternalCallbacks;
class RdsGenerator;

// Makes overlapping blocks of the programme, runs them through the chain on up to seven threads at once, and joins the
// results to the composite, in order.
//
// A block stands in a slot, which belongs to one thread after the other: the feeding thread fills it, its worker
// processes the block, the collecting thread joins and delivers the result, and then the slot is free again. Slots take
// turns. With T workers the feeding thread goes on while the last T - 1 blocks are under way. Without workers it does
// everything itself. The samples are the same in every case; PushFrame returns its frames T - 1 blocks later.
//
// A block that ends with an exception is replaced by silence and leaves a line in the assert log.
//
// All operations belong to the feeding thread.
class Framework {
public:
    static constexpr int kMaxWorkers = FrameworkChain::kMaxSlots;

    struct RunSettings {
        int workers = 0;
        FrameworkGeometry geometry;
        bool assist_threads = false;  // for the second channel in the clipper
        bool operator==(const RunSettings&) const = default;
    };

    // Callbacks and link may be null.
    Framework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks,
              PelluxLink* link = nullptr);
    ~Framework();  // waits for the blocks under way

    // A change waits for the blocks under way, allocates what is missing and begins again from silence. Throws when
    // memory or threads are missing; the next call then tries again.
    void SetRunSettings(const RunSettings& wanted);

    // A frame of programme in, one from behind the chain out.
    std::complex<float> PushFrame(std::complex<float> frame);

    // Whether a block has come back from the chain since the last call.
    bool TakeResultFlag() { return std::exchange(has_result_, false); }

    // Frames by which the composite lags the programme that it is made of.
    int GetDelay() const { return run_.geometry.decimated.overlap * run_.geometry.input_factor; }

    // The slot whose block is being delivered or was delivered last. Inside OnOutputBlock, or without workers.
    int GetDeliveredSlot() const { return delivered_slot_; }

    BlockSettings next_settings;   // of the blocks that begin from now on
    CompositeRing composite_ring;  // composite and pilot reference, when output_to_ring is set in them

private:
    struct Slot;
    enum State : int { kFree, kFilled, kProcessed, kQuit };

    // Joins the frames of two channels.
    struct Stream {
        Stream();
        void add(float* frame, const ChainBlockRecord& record);
        void reset();

        std::array<OverlapAdder, 2> channels;
    };

    void AllocateSlot(int index);
    void WaitUntilFree();
    void DispatchBlock();

    void WorkerLoop(Slot& slot);
    void RunSlot(Slot& slot);
    void RunStages(Slot& slot);
    void SetUpEncoders(Slot& slot);
    void MakeOutput(Slot& slot);

    void CollectLoop();
    void Collect(Slot& slot);
    const float* JoinOutput(Slot& slot);
    void Meter(Slot& slot);
    double MeasurePilot(const Slot& slot);
    void Deliver(const Slot& slot, const float* output);

    FrameworkChain& chain_;
    RdsGenerator& rds_;
    QuillonExternalCallbacks* const callbacks_;

    RunSettings run_;  // changes only while no block is under way
    bool running_ = false;

    // Feeding thread.
    AlignedFloats history_;  // the input's last frame, planar
    int pending_ = 0;        // samples that no block has had yet
    uint32_t block_count_ = 0;
    int next_slot_ = 0;
    const float* feed_output_ = nullptr;  // in the next slot; null before its first block is back
    int feed_position_ = 0;
    bool has_result_ = false;

    // Processing threads, one after the other.
    StGenStage stages_;
    StereoEncoder encoder_;  // makes the carriers
    TestSignalSettings test_signal_settings_;
    TestSignalGenerator test_signals_{test_signal_settings_};
    EmphasisSettings output_emphasis_settings_;
    EmphasisFilter128k output_emphasis_{true, output_emphasis_settings_};
    const std::unique_ptr<PelluxFeed> link_feed_;

    // Collecting thread.
    Stream output_stream_, corrected_stream_, dry_stream_, feed_stream_;
    int corrected_blocks_ = 0;  // in a row
    std::vector<std::complex<float>> frames_;
    std::vector<float> pilot_;
    double last_pilot_phase_ = 0;  // cycles
    int delivered_slot_ = 0;

    std::array<std::unique_ptr<Slot>, kMaxWorkers> slots_;
    platform::CThread collect_thread_;
    uint64_t feed_mask_ = 0;
};
