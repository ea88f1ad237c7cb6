#pragma once

#include <array>
#include <complex>
#include <memory>
#include <vector>

#include "platform/threads/Thread.h"
#include "stereogen/base/FrameworkGeometry.h"
#include "stereogen/base/StGenStage.h"
#include "stereogen/base/buffers/CompositeRing.h"
#include "stereogen/base/buffers/OverlapAdder.h"
#include "stereogen/framework/FrameworkSlot.h"

class QuillonExternalCallbacks;
class RdsGenerator;

// Makes overlapping blocks of the programme, runs them through the chain on up to seven threads at once, and joins the
// results to the composite, in order.
//
// A block stands in a slot, which belongs to one thread after the other: the feeding thread fills it, its worker
// processes the block, the collecting thread joins and delivers the result, and then the slot is free again. Slots take
// turns. With T workers the feeding thread goes on while the last T - 1 blocks are under way. Without workers it does
// everything itself. The samples are the same in every case.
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
        bool operator==(const RunSettings&) const = default;
    };

    Framework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks);  // they may be null
    virtual ~Framework();  // waits for the blocks under way

    // A change waits for the blocks under way, allocates what is missing and begins again from silence. Throws when
    // memory or threads are missing; the next call then tries again.
    void SetRunSettings(const RunSettings& wanted);

    void PushFrame(std::complex<float> frame);

    void Stop();  // delivers the blocks under way and ends the threads; only the destructor may follow

    // Frames by which the composite lags the programme that it is made of.
    int GetDelay() const { return run_.geometry.input().overlap; }

    // The slot whose block is being delivered or was delivered last. Inside OnOutputBlock, or without workers.
    int GetDeliveredSlot() const { return delivered_slot_; }

    BlockSettings next_settings;   // of the blocks that begin from now on
    CompositeRing composite_ring;  // composite and pilot reference, when output_to_ring is set in them

protected:
    // Joins the frames of two channels.
    class Stream {
    public:
        void add(float* frame, const ChainBlockRecord& record);
        void reset();

    private:
        std::array<OverlapAdder, 2> channels_{OverlapAdder(kRowFloats), OverlapAdder(kRowFloats)};
    };

    // Where IdleFramework does more.
    virtual std::unique_ptr<FrameworkSlot> MakeSlot() { return std::make_unique<FrameworkSlot>(stages_); }
    virtual void MakeOutput(FrameworkSlot& slot);            // the slot's thread, in the order of the blocks
    virtual const float* JoinOutput(FrameworkSlot& slot);    // the collecting thread; what is to be delivered, if any
    virtual void ResetStreams() { output_stream_.reset(); }  // while nothing runs

    static constexpr int kRowFloats = FrameworkSlot::kRowFloats;
    const FrameworkSlot& oldest_slot() const { return *slots_[next_slot_]; }
    int pending() const { return pending_; }

    StGenStage stages_;
    Stream output_stream_;

private:
    using Slot = FrameworkSlot;

    void AllocateSlot(int index);
    void WaitUntilFree();
    void DispatchBlock();

    void WorkerLoop(Slot& slot);
    void RunSlot(Slot& slot);
    void RunStages(Slot& slot);

    void CollectLoop();
    void Collect(Slot& slot);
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
    // Never reset: the collecting thread counts by the same rule, and already waits at this slot.
    int next_slot_ = 0;
    uint64_t feed_mask_ = 0;

    StereoEncoder encoder_;  // makes the carriers, on one processing thread after the other

    // Collecting thread.
    std::vector<std::complex<float>> frames_;
    std::vector<float> pilot_reference_;
    double last_pilot_phase_ = 0;  // cycles
    int delivered_slot_ = 0;

    std::array<std::unique_ptr<Slot>, kMaxWorkers> slots_;
    platform::CThread collect_thread_;
};
