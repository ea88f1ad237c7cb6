#include "stereogen/framework/Framework.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <utility>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/chain/FrameworkBlock.h"
#include "stereogen/encoder/DftResampler.h"
#include "stereogen/framework/FaultHistory.h"
#include "stereogen/framework/QuillonExternalCallbacks.h"
#include "stereogen/link/PelluxFeed.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr int kRowFloats = DftResampler::kOutsideRowFloats;
constexpr int kLongestChainFrame = 4096;
constexpr float kFullScale = 32768;
constexpr double kPilotHz = 19000;
constexpr int kBlocksUntilCorrected = 3;  // by then the corrected stream is whole

constexpr int kCollectPriority = FrameworkChain::kThreadPriority + 1;

using Frame = FrameworkGeometry::Frame;

Frame faster(const Frame& frame, int factor) {
    return {frame.length * factor, frame.overlap * factor, frame.rate * static_cast<float>(factor)};
}

void configure(ChainBlockRecord& record, const Frame& frame, int order, bool wide) {
    const float ratio = 2.0f * static_cast<float>(frame.overlap) / static_cast<float>(frame.length);
    if (!record.configure(order, frame.length, frame.overlap, ratio, frame.rate, wide)) {
        throw std::length_error("frame too long, or no memory for its windows");
    }
}

}  // namespace

struct Framework::Slot {
    explicit Slot(StGenStage& stages) : block(stages) {
        for (DftResampler* resampler : {&to_chain, &to_output, &to_feed}) resampler->bind(block.scratch[0]);
        block.record.window_masks = &chain_masks;
        input.window_masks = &input_masks;
        oversampled.window_masks = &oversampled_masks;
        output.window_masks = &output_masks;
        for (ChainBlockRecord* record : {&block.record, &input, &decimated, &oversampled, &output}) {
            record->pool = &block.pool;
        }
    }

    void set_geometry(const FrameworkGeometry& g) {
        const int input_order = g.order + std::countr_zero(static_cast<unsigned>(g.input_factor));
        const int output_order = g.order + std::countr_zero(static_cast<unsigned>(g.output_factor));
        configure(block.record, g.chain, g.order, g.wide);
        configure(decimated, g.decimated, g.order, g.wide);
        configure(input, faster(g.decimated, g.input_factor), input_order, g.wide);
        configure(oversampled, faster(g.chain, g.output_factor), output_order, g.wide);
        configure(output, faster(g.decimated, g.output_factor), output_order, g.wide);
        if (!to_chain.plan(decimated.block_total) || !to_output.plan(output.block_total) ||
            !to_feed.plan(input.block_total)) {
            throw std::runtime_error("no transform for these frames");
        }
    }

    void to_input_rate(const float* rows, AlignedFloats& frame) {
        to_feed.resample_out(block.record, decimated, oversampled, input, rows, frame.data(), nullptr, 2, {});
    }

    FrameworkBlock block;
    ChainBlockRecord input, decimated, oversampled, output;
    WindowMasks chain_masks{WindowMasks::Kind::full, kLongestChainFrame};
    WindowMasks input_masks{WindowMasks::Kind::small, kRowFloats};
    WindowMasks oversampled_masks{WindowMasks::Kind::small, StereoEncoder::kMaxSamples};
    WindowMasks output_masks{WindowMasks::Kind::small, kRowFloats};
    DftResampler to_chain, to_output, to_feed;

    // Planar frames, kRowFloats apart.
    AlignedFloats input_frame{2 * kRowFloats};  // later the corrected output
    AlignedFloats output_frame{2 * kRowFloats};
    AlignedFloats feed_frame{2 * kRowFloats};
    AlignedFloats dry_frame{2 * kRowFloats};  // only when it is metered
    bool corrected = false;
    bool lost = false;
    FaultHistory faults;
    bool collected = false;  // feed_frame holds a block's result

    std::atomic<int> state{kFree};
    platform::CThread thread;

    void pass_on(State next) {
        state = next;
        state.notify_all();
    }

    // False when it is time to quit.
    bool wait_for(State wanted) {
        int now = state;
        while (now != wanted && now != kQuit) {
            state.wait(now);
            now = state;
        }
        return now == wanted;
    }
};

Framework::Stream::Stream() : channels{OverlapAdder(kRowFloats), OverlapAdder(kRowFloats)} {}

void Framework::Stream::add(float* frame, const ChainBlockRecord& record) {
    for (int c = 0; c < 2; ++c) channels[c].add(frame + c * kRowFloats, record.block_total, record.overlap_count);
}

void Framework::Stream::reset() {
    for (OverlapAdder& channel : channels) channel.reset();
}

Framework::Framework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks, PelluxLink* link)
    : chain_(chain),
      rds_(rds),
      callbacks_(callbacks),
      history_(2 * kRowFloats),
      link_feed_(link ? std::make_unique<PelluxFeed>(*link, StereoEncoder::kMaxSamples) : nullptr),
      frames_(kRowFloats),
      pilot_(kRowFloats) {}

Framework::~Framework() {
    WaitUntilFree();
    for (const auto& slot : slots_) {
        if (slot) slot->pass_on(kQuit);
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
    for (int i = 0; i < kMaxWorkers; ++i) {
        if (i < std::max(1, run_.workers) || slots_[i]) AllocateSlot(i);
    }
    if (run_.workers > 0 && !collect_thread_.IsJoinable() &&
        !collect_thread_.Start("Framework<LQLL>::Collect thread", [this] { CollectLoop(); })) {
        throw std::runtime_error("no thread to collect blocks");
    }

    StGen_SetModulatorRate(rds_, faster(run_.geometry.chain, run_.geometry.output_factor).rate);
    encoder_.Reset();
    for (Stream* stream : {&output_stream_, &corrected_stream_, &dry_stream_, &feed_stream_}) stream->reset();
    corrected_blocks_ = 0;
    std::fill_n(history_.data(), history_.size(), 0.0f);
    pending_ = 0;
    feed_output_ = nullptr;
    running_ = true;
}

void Framework::AllocateSlot(int index) {
    std::unique_ptr<Slot>& slot = slots_[index];
    if (!slot) slot = std::make_unique<Slot>(stages_);
    slot->block.slot = index;
    slot->block.settings = next_settings;
    slot->block.settings.switches.clip_multicore_on = run_.assist_threads;
    slot->collected = false;
    slot->set_geometry(run_.geometry);
    chain_.AllocateSlot(slot->block);
    if (run_.workers > 0 && !slot->thread.IsJoinable() &&
        !slot->thread.Start("ProcessingChain Thread", [this, &slot = *slot] { WorkerLoop(slot); })) {
        throw std::runtime_error("no thread to process blocks");
    }
}

void Framework::WaitUntilFree() {
    for (const auto& slot : slots_) {
        if (slot) slot->wait_for(kFree);
    }
}

std::complex<float> Framework::PushFrame(std::complex<float> frame) {
    const Frame input = faster(run_.geometry.decimated, run_.geometry.input_factor);
    float* const next = history_.data() + input.overlap + pending_;
    next[0] = frame.real();
    next[kRowFloats] = frame.imag();
    if (++pending_ == input.length - input.overlap) DispatchBlock();

    const int position = feed_position_++;
    if (next_settings.feed_mode == FeedMode::unchanged) return frame;
    if (next_settings.feed_mode == FeedMode::silence || !feed_output_) return 0;
    const float* const back = feed_output_ + position;
    return std::complex(back[0], back[kRowFloats]) * next_settings.feed_gain;
}

void Framework::DispatchBlock() {
    const Frame input = faster(run_.geometry.decimated, run_.geometry.input_factor);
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
        slot.pass_on(kFilled);
        next_slot_ = (next_slot_ + 1) % run_.workers;
    } else {
        RunSlot(slot);
        Collect(slot);
    }
    // The slot that comes next holds the oldest result and isn't touched before it is filled again.
    Slot& oldest = *slots_[next_slot_];
    oldest.wait_for(kFree);
    feed_output_ = oldest.collected ? oldest.feed_frame.data() : nullptr;
    feed_position_ = 0;
    has_result_ |= oldest.collected;
}

void Framework::WorkerLoop(Slot& slot) {
    platform::SetThreadPriority(platform::CurrentThreadId(), FrameworkChain::kThreadPriority);
    uint64_t mask = 0;
    while (slot.wait_for(kFilled)) {
        const StGenAffinity& affinity = slot.block.settings.affinity;
        const uint64_t own = affinity.workers[slot.block.slot];
        KeepAffinity(mask, own ? own : affinity.all);
        RunSlot(slot);
        slot.pass_on(kProcessed);
    }
}

void Framework::RunSlot(Slot& slot) {
    platform::SetFlushToZero();
    try {
        RunStages(slot);
        slot.to_input_rate(slot.block.feed_rows, slot.feed_frame);
        if (slot.block.settings.metered == MeteredSignal::dry) slot.to_input_rate(slot.block.dry_rows, slot.dry_frame);
        slot.lost = false;
    } catch (...) {
        StGenAssert(false, "exception on a processing thread, one block is lost");
        StGenFaultFilter(slot.block.stage_label, {});
        if (slot.faults.Note(platform::TickCount())) {
            StGenFaultFlags();
        } else {
            StGenNoteThreadFault();
        }
        for (AlignedFloats* frame : {&slot.input_frame, &slot.output_frame, &slot.feed_frame, &slot.dry_frame}) {
            std::fill_n(frame->data(), frame->size(), 0.0f);
        }
        slot.lost = true;
    }
}

void Framework::RunStages(Slot& slot) {
    FrameworkBlock& block = slot.block;
    const BlockSettings& settings = block.settings;
    const struct Finisher {
        ~Finisher() { block.finish(); }
        FrameworkBlock& block;
    } finisher{block};

    block.stage_label = "Framework";
    block.pool.release_all();
    block.feed_rows = block.dry_rows = block.rows.data();
    slot.to_chain.resample_in(slot.input, slot.decimated, block.record, slot.input_frame.data(), 2, block.rows.data());
    chain_.ProcessFront(block);
    block.enter(FrameworkChain::kEncoderStage, "Chain_HQ PC FH");
    SetUpEncoders(slot);
    chain_.ProcessMain(block);
    block.enter(FrameworkChain::kOutputStage, "Framework");
    if (settings.output_on) MakeOutput(slot);
}

void Framework::MakeOutput(Slot& slot) {
    const BlockSettings& settings = slot.block.settings;
    test_signal_settings_ = settings.settings.test_signal;
    output_emphasis_settings_ = settings.settings.output_stage;
    output_emphasis_.custom_tau = output_emphasis_.iir_wanted = true;
    output_emphasis_.tau_us = settings.output_emphasis_us;
    const DftResampler::OutputStage stage{
        .encoder = settings.encoder_on ? &slot.block.encoder : nullptr,
        .use_quadrature = settings.settings.clip.allow_quadrature > 0 && settings.encoder.rotate_allowed,
        .link = link_feed_.get(),
        .gain = settings.synthesis_level,
        .test_signals = settings.correct_output ? &test_signals_ : nullptr,
        .correct_response = settings.correct_output,
        .emphasis = settings.output_emphasis ? &output_emphasis_ : nullptr};
    slot.to_output.resample_out(slot.block.record, slot.decimated, slot.oversampled, slot.output,
                                slot.block.rows.data(), slot.output_frame.data(), slot.input_frame.data(), 2, stage);
    const bool same_length = slot.output.block_total == slot.oversampled.block_total;
    slot.corrected = same_length && (stage.correct_response || stage.emphasis);
}

void Framework::SetUpEncoders(Slot& slot) {
    const BlockSettings& settings = slot.block.settings;
    slot.block.encoder.settings = encoder_.settings = settings.encoder;
    if (!settings.encoder_on) return;
    encoder_.PrepareBlock(slot.oversampled, rds_);
    slot.block.encoder.CopyBlockTables(slot.oversampled, encoder_);
}

void Framework::CollectLoop() {
    platform::SetFlushToZero();
    platform::SetThreadPriority(platform::CurrentThreadId(), kCollectPriority);
    uint64_t mask = 0;
    int index = 0;
    while (slots_[index]->wait_for(kProcessed)) {
        Slot& slot = *slots_[index];
        index = (index + 1) % run_.workers;
        KeepAffinity(mask, slot.block.settings.affinity.all);
        Collect(slot);
        slot.pass_on(kFree);
    }
}

void Framework::Collect(Slot& slot) {
    feed_stream_.add(slot.feed_frame.data(), slot.input);
    const float* const output = JoinOutput(slot);
    slot.collected = true;
    delivered_slot_ = slot.block.slot;
    try {
        Meter(slot);
        if (output) Deliver(slot, output);
    } catch (...) {
        StGenAssert(false, "exception while the composite was delivered, a part of it is lost");
    }
}

// Returns the frame that is to be delivered, if any.
const float* Framework::JoinOutput(Slot& slot) {
    const bool on = slot.block.settings.output_on;
    corrected_blocks_ = on && slot.corrected ? std::min(corrected_blocks_ + 1, kBlocksUntilCorrected) : 0;
    if (!on) {
        output_stream_.reset();
        return nullptr;
    }
    output_stream_.add(slot.output_frame.data(), slot.output);
    if (slot.corrected) corrected_stream_.add(slot.input_frame.data(), slot.output);
    return (corrected_blocks_ == kBlocksUntilCorrected ? slot.input_frame : slot.output_frame).data();
}

// A correction only makes up for what follows the generator, so it is the plain output that counts.
void Framework::Meter(Slot& slot) {
    const MeteredSignal signal = slot.block.settings.metered;
    const bool dry = signal == MeteredSignal::dry;
    if (dry) {
        dry_stream_.add(slot.dry_frame.data(), slot.input);
    } else {
        dry_stream_.reset();
    }
    if (signal == MeteredSignal::none) return;
    const float* const left = (dry ? slot.dry_frame : slot.output_frame).data();
    chain_.MeterOutput(slot.block, left, left + kRowFloats, (dry ? slot.input : slot.output).hop);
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
    const bool pilot = slot.block.settings.encoder_on && slot.block.settings.encoder.pilot_enabled && !slot.lost;
    const double frame_seconds = slot.output.block_total / static_cast<double>(slot.output.sample_rate);
    const double pilot_hz = MeasurePilot(slot);
    const double start = slot.block.encoder.pilot_phase() - frame_seconds * pilot_hz;
    const auto step = std::polar(1.0, 2 * std::numbers::pi * pilot_hz / slot.output.sample_rate);
    auto phasor = std::polar(pilot ? 1.0 : 0.0, 2 * std::numbers::pi * (start - std::floor(start)));
    for (int i = 0; i < count; ++i, phasor *= step) pilot_[i] = static_cast<float>(phasor.imag());

    if (callbacks_ && run_.workers > 0) {
        callbacks_->OnOutputBlock(frames_.data(), pilot_.data(), slot.output.sample_rate, count);
    }
    if (!slot.block.settings.output_to_ring) return;
    for (int i = 0; i < count; ++i) frames_[i].imag(pilot_[i]);
    composite_ring.Write({frames_.data(), static_cast<size_t>(count)});
}
