#include "stereogen/framework/FrameworkSlot.h"

#include <bit>
#include <stdexcept>

namespace {

void configure(ChainBlockRecord& record, const FrameworkGeometry::Frame& frame, int order, bool wide) {
    const float ratio = 2.0f * static_cast<float>(frame.overlap) / static_cast<float>(frame.length);
    if (!record.configure(order, frame.length, frame.overlap, ratio, frame.rate, wide)) {
        throw std::length_error("frame too long, or no memory for its windows");
    }
}

int log2_of(int factor) {
    return std::countr_zero(static_cast<unsigned>(factor));
}

}  // namespace

FrameworkSlot::FrameworkSlot(StGenStage& stages) : block(stages) {
    for (DftResampler* resampler : {&to_chain, &to_output}) resampler->bind(block.scratch[0]);
    block.record.window_masks = &chain_masks;
    input.window_masks = &input_masks;
    oversampled.window_masks = &oversampled_masks;
    output.window_masks = &output_masks;
    for (ChainBlockRecord* record : {&block.record, &input, &decimated, &oversampled, &output}) {
        record->pool = &block.pool;
    }
}

void FrameworkSlot::set_geometry(const FrameworkGeometry& g) {
    const int input_order = g.order + log2_of(g.input_factor), output_order = g.order + log2_of(g.output_factor);
    configure(block.record, g.chain, g.order, g.wide);
    configure(decimated, g.decimated, g.order, g.wide);
    configure(input, g.input(), input_order, g.wide);
    configure(oversampled, g.composite(), output_order, g.wide);
    configure(output, g.output(), output_order, g.wide);
    if (!to_chain.plan(decimated.block_total) || !to_output.plan(output.block_total)) {
        throw std::runtime_error("no transform for these frames");
    }
}

void FrameworkSlot::pass_on(State next) {
    state = next;
    state.notify_all();
}

bool FrameworkSlot::wait_for(State wanted) {
    int now = state;
    while (now != wanted && now != kQuit) {
        state.wait(now);
        now = state;
    }
    return now == wanted;
}
