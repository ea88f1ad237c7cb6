#include "stereogen/idle/framework/IdleFramework.h"

#include <algorithm>
#include <stdexcept>

#include "stereogen/idle/link/PelluxFeed.h"
#include "stereogen/settings/QuadratureUse.h"

namespace {

constexpr int kBlocksUntilCorrected = 3;  // by then the corrected stream is whole

}  // namespace

struct IdleFramework::Slot : FrameworkSlot {
    explicit Slot(StGenStage& stages) : FrameworkSlot(stages) {
        for (OutputResampler* resampler : {&to_any_output, &to_feed}) resampler->bind(block.scratch[0]);
    }

    void set_geometry(const FrameworkGeometry& geometry) override {
        FrameworkSlot::set_geometry(geometry);
        collected = false;
        if (!to_any_output.plan(output.block_total) || !to_feed.plan(input.block_total)) {
            throw std::runtime_error("no transform for these frames");
        }
    }

    void to_input_rate(const float* rows, AlignedFloats& frame) {
        to_feed.resample_out(block.record, decimated, oversampled, input, rows, frame.data(), nullptr, 2, {});
    }

    OutputResampler to_any_output, to_feed;
    AlignedFloats corrected_frame{2 * kRowFloats}, feed_frame{2 * kRowFloats};
    AlignedFloats dry_frame{2 * kRowFloats};  // only when it is metered
    bool corrected = false;
    bool collected = false;  // feed_frame holds a block's result
};

IdleFramework::IdleFramework(FrameworkChain& chain, RdsGenerator& rds, QuillonExternalCallbacks* callbacks,
                             OutputMeter* meter, PelluxLink* link)
    : Framework(chain, rds, callbacks),
      meter_(meter),
      link_feed_(link ? std::make_unique<PelluxFeed>(*link, StereoEncoder::kMaxSamples) : nullptr) {}

IdleFramework::~IdleFramework() {
    Stop();
}

std::unique_ptr<FrameworkSlot> IdleFramework::MakeSlot() {
    return std::make_unique<Slot>(stages_);
}

// The slot that comes next holds the oldest result and isn't touched before it is filled again.
std::complex<float> IdleFramework::ExchangeFrame(std::complex<float> frame) {
    PushFrame(frame);
    const auto& oldest = static_cast<const Slot&>(oldest_slot());
    if (pending() == 0) has_result_ |= oldest.collected;
    if (next_settings.feed_mode == FeedMode::unchanged) return frame;
    if (next_settings.feed_mode == FeedMode::silence || !oldest.collected) return 0;
    const float* const back = oldest.feed_frame.data() + pending();
    return std::complex(back[0], back[kRowFloats]) * next_settings.feed_gain;
}

void IdleFramework::MakeOutput(FrameworkSlot& framework_slot) {
    auto& slot = static_cast<Slot&>(framework_slot);
    FrameworkBlock& block = slot.block;
    const BlockSettings& settings = block.settings;
    slot.to_input_rate(block.feed_rows, slot.feed_frame);
    if (settings.metered == MeteredSignal::dry) slot.to_input_rate(block.dry_rows, slot.dry_frame);
    if (!settings.output_on) return;

    test_signal_settings_ = settings.settings.test_signal;
    output_emphasis_settings_ = settings.settings.output_stage;
    output_emphasis_.custom_tau = output_emphasis_.iir_wanted = true;
    output_emphasis_.tau_us = settings.output_emphasis_us;
    const OutputResampler::OutputStage stage{.encoder = settings.encoder_on ? &block.encoder : nullptr,
                                             .use_quadrature = UsesQuadrature(settings.settings.clip, settings.encoder),
                                             .link = link_feed_.get(),
                                             .gain = settings.synthesis_level,
                                             .test_signals = settings.correct_output ? &test_signals_ : nullptr,
                                             .correct_response = settings.correct_output,
                                             .emphasis = settings.output_emphasis_us > 0 ? &output_emphasis_ : nullptr};
    slot.to_any_output.resample_out(block.record, slot.decimated, slot.oversampled, slot.output, block.rows.data(),
                                    slot.output_frame.data(), slot.corrected_frame.data(), 2, stage);
    const bool same_length = slot.output.block_total == slot.oversampled.block_total;
    slot.corrected = same_length && (stage.correct_response || stage.emphasis);
}

const float* IdleFramework::JoinOutput(FrameworkSlot& framework_slot) {
    auto& slot = static_cast<Slot&>(framework_slot);
    if (slot.lost) {
        for (AlignedFloats* frame : {&slot.corrected_frame, &slot.feed_frame, &slot.dry_frame}) {
            std::fill_n(frame->data(), frame->size(), 0.0f);
        }
    }
    feed_stream_.add(slot.feed_frame.data(), slot.input);
    slot.collected = true;

    const bool on = slot.block.settings.output_on;
    corrected_blocks_ = on && slot.corrected ? std::min(corrected_blocks_ + 1, kBlocksUntilCorrected) : 0;
    if (on) {
        Framework::JoinOutput(slot);
        if (slot.corrected) corrected_stream_.add(slot.corrected_frame.data(), slot.output);
    } else {
        output_stream_.reset();
    }
    Meter(slot);
    if (!on) return nullptr;
    return (corrected_blocks_ == kBlocksUntilCorrected ? slot.corrected_frame : slot.output_frame).data();
}

void IdleFramework::ResetStreams() {
    for (Stream* stream : {&output_stream_, &corrected_stream_, &dry_stream_, &feed_stream_}) stream->reset();
    corrected_blocks_ = 0;
}

// A correction only makes up for what follows the generator, so it is the plain output that counts.
void IdleFramework::Meter(Slot& slot) {
    const MeteredSignal signal = slot.block.settings.metered;
    const bool dry = signal == MeteredSignal::dry;
    if (dry) {
        dry_stream_.add(slot.dry_frame.data(), slot.input);
    } else {
        dry_stream_.reset();
    }
    if (signal == MeteredSignal::none || !meter_) return;
    const float* const left = (dry ? slot.dry_frame : slot.output_frame).data();
    meter_->MeterOutput(slot.block, left, left + kRowFloats, (dry ? slot.input : slot.output).hop);
}
