#include "stereogen/framework/Framework.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <utility>

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/framework/QuillonExternalCallbacks.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/settings/QuadratureUse.h"

namespace {

constexpr float kFullScale = 32768;
constexpr double kPilotHz = 19000;
constexpr char kCollectThread[] = "Framework<LQLL>::Collect thread";

}  // namespace

void Framework::Stream::add(float* frame, const ChainBlockRecord& record) {
    for (int c = 0; c < 2; ++c) channels_[c].add(frame + c * kRowFloats, record.block_total, record.overlap_count);
}

void Framework::Stream::reset() {
    for (OverlapAdder& channel : channels_) channel.reset();
}

Framework::Framework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks)
    : chain_(chain),
      rds_(rds),
      callbacks_(callbacks),
      history_(2 * kRowFloats),
      frames_(kRowFloats),
      pilot_reference_(kRowFloats) {}

Framework::~Framework() {
    Stop();
}

void Framework::Stop() {
    WaitUntilFree();
    for (const auto& slot : slots_) {
        if (slot) slot->pass_on(Slot::kQuit);
    }
    for (const auto& slot : slots_) {
        if (slot) slot->thread.Join();
    }
    collect_thread_.Join();
}

void Framework::SetRunSettings(const RunSettings& wanted) {
    if (running_ && wanted == run_) return;
    WaitUntilFree();
    running_ = false;
    run_ = wanted;
    // With fewer workers than before, next_slot_ may lie beyond them this once.
    for (int i = 0; i < kMaxWorkers; ++i) {
        if (i < std::max(1, run_.workers) || slots_[i]) AllocateSlot(i);
    }
    if (run_.workers > 0 && !collect_thread_.IsJoinable() &&
        !collect_thread_.Start(kCollectThread, [this] { CollectLoop(); })) {
        throw std::runtime_error("no thread to collect blocks");
    }

    StGen_SetModulatorRate(rds_, run_.geometry.composite().rate);
    encoder_.Reset();
    ResetStreams();
    std::fill_n(history_.data(), history_.size(), 0.0f);
    pending_ = 0;
    running_ = true;
}

void Framework::AllocateSlot(int index) {
    std::unique_ptr<Slot>& slot = slots_[index];
    if (!slot) slot = MakeSlot();
    slot->block.slot = index;
    slot->set_geometry(run_.geometry);
    chain_.AllocateSlot(slot->block);
    if (run_.workers > 0 && !slot->thread.IsJoinable() &&
        !slot->thread.Start("ProcessingChain Thread", [this, &slot = *slot] { WorkerLoop(slot); })) {
        throw std::runtime_error("no thread to process blocks");
    }
}

void Framework::WaitUntilFree() {
    for (const auto& slot : slots_) {
        if (slot) slot->wait_for(Slot::kFree);
    }
}

void Framework::PushFrame(std::complex<float> frame) {
    const FrameworkGeometry::Frame input = run_.geometry.input();
    float* const next = history_.data() + input.overlap + pending_;
    next[0] = frame.real();
    next[kRowFloats] = frame.imag();
    if (++pending_ == input.length - input.overlap) DispatchBlock();
}

void Framework::DispatchBlock() {
    const FrameworkGeometry::Frame input = run_.geometry.input();
    Slot& slot = *slots_[next_slot_];
    for (int row = 0; row < 2 * kRowFloats; row += kRowFloats) {
        float* const history = history_.data() + row;
        std::copy_n(history, input.length, slot.input_frame.data() + row);
        std::copy(history + input.length - input.overlap, history + input.length, history);
    }
    pending_ = 0;
    slot.block.begin(block_count_++);
    slot.block.settings = next_settings;
    KeepAffinity(feed_mask_, next_settings.affinity.all);

    if (run_.workers > 0) {
        slot.pass_on(Slot::kFilled);
        next_slot_ = (next_slot_ + 1) % run_.workers;
    } else {
        RunSlot(slot);
        Collect(slot);
    }
    slots_[next_slot_]->wait_for(Slot::kFree);
}

void Framework::WorkerLoop(Slot& slot) {
    RunInRealtime(StGenThreadOrder::Worker);
    uint64_t mask = 0;
    while (slot.wait_for(Slot::kFilled)) {
        const StGenAffinity& affinity = slot.block.settings.affinity;
        const uint64_t own = affinity.workers[slot.block.slot];
        KeepAffinity(mask, own ? own : affinity.all);
        RunSlot(slot);
        slot.pass_on(Slot::kProcessed);
    }
}

void Framework::RunSlot(Slot& slot) {
    platform::SetFlushToZero();
    try {
        RunStages(slot);
        slot.lost = false;
    } catch (...) {
        StGenAssert(false, "exception on a processing thread, one block is lost");
        StGenFaultFilter(slot.block.stage_label, {});
        if (slot.faults.Note(platform::TickCount())) {
            StGenFaultFlags();
        } else {
            StGenNoteThreadFault();
        }
        std::fill_n(slot.output_frame.data(), slot.output_frame.size(), 0.0f);
        slot.lost = true;
    }
}

void Framework::RunStages(Slot& slot) {
    FrameworkBlock& block = slot.block;
    const struct Finisher {
        ~Finisher() { block.finish(); }
        FrameworkBlock& block;
    } finisher{block};

    block.stage_label = "Framework";
    block.pool.release_all();
    slot.to_chain.resample_in(slot.input, slot.decimated, block.record, slot.input_frame.data(), 2, block.rows.data());

    block.enter(FrameworkChain::kEncoderStage, "Chain_HQ PC FH");
    block.encoder.settings = encoder_.settings = block.settings.encoder;
    encoder_.PrepareBlock(slot.oversampled, rds_);
    block.encoder.CopyBlockTables(slot.oversampled, encoder_);

    chain_.Process(block);
    block.enter(FrameworkChain::kOutputStage, "Framework");
    MakeOutput(slot);
}

void Framework::MakeOutput(Slot& slot) {
    FrameworkBlock& block = slot.block;
    slot.to_output.resample_out(block.record, slot.oversampled, slot.output, block.rows.data(), block.encoder,
                                UsesQuadrature(block.settings.settings.clip, block.settings.encoder),
                                slot.output_frame.data());
}

void Framework::CollectLoop() {
    platform::SetFlushToZero();
    RunInRealtime(StGenThreadOrder::Collector);
    uint64_t mask = 0;
    int index = 0;
    while (slots_[index]->wait_for(Slot::kProcessed)) {
        Slot& slot = *slots_[index];
        index = (index + 1) % run_.workers;
        KeepAffinity(mask, slot.block.settings.affinity.all);
        Collect(slot);
        slot.pass_on(Slot::kFree);
    }
}

void Framework::Collect(Slot& slot) {
    delivered_slot_ = slot.block.slot;
    try {
        if (const float* const output = JoinOutput(slot)) Deliver(slot, output);
    } catch (...) {
        StGenAssert(false, "exception while the composite was delivered, a part of it is lost");
        StGenFaultFilter(kCollectThread, {});
        StGenFaultFlags();
    }
}

const float* Framework::JoinOutput(Slot& slot) {
    output_stream_.add(slot.output_frame.data(), slot.output);
    return slot.output_frame.data();
}

// Hz. With external RDS the pilot follows that encoder's clock; its phase from block to block tells by how much.
double Framework::MeasurePilot(const Slot& slot) {
    const double phase = slot.block.encoder.pilot_phase();
    const double hop_seconds = slot.output.hop / static_cast<double>(slot.output.sample_rate);
    const double gained = std::remainder(phase - std::exchange(last_pilot_phase_, phase) - hop_seconds * kPilotHz, 1.0);
    return StGen_GetRdsSource(rds_) > 0 ? kPilotHz + gained / hop_seconds : kPilotHz;
}

void Framework::Deliver(const Slot& slot, const float* output) {
    const int count = slot.output.hop;
    for (int i = 0; i < count; ++i) frames_[i] = std::complex(output[i], output[i + kRowFloats]) / kFullScale;

    // The carriers' phase is known at the end of the frame.
    const bool pilot = slot.block.settings.encoder.pilot_enabled && !slot.lost;
    const double frame_seconds = slot.output.block_total / static_cast<double>(slot.output.sample_rate);
    const double pilot_hz = MeasurePilot(slot);
    const double start = slot.block.encoder.pilot_phase() - frame_seconds * pilot_hz;
    const auto step = std::polar(1.0, 2 * std::numbers::pi * pilot_hz / slot.output.sample_rate);
    auto phasor = std::polar(pilot ? 1.0 : 0.0, 2 * std::numbers::pi * (start - std::floor(start)));
    for (int i = 0; i < count; ++i, phasor *= step) pilot_reference_[i] = static_cast<float>(phasor.imag());

    if (callbacks_ && run_.workers > 0) {
        callbacks_->OnOutputBlock(frames_.data(), pilot_reference_.data(), slot.output.sample_rate, count);
    }
    if (!slot.block.settings.output_to_ring) return;
    for (int i = 0; i < count; ++i) frames_[i].imag(pilot_reference_[i]);
    composite_ring.Write({frames_.data(), static_cast<size_t>(count)});
}
