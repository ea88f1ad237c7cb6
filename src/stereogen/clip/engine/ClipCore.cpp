#include "stereogen/clip/engine/ClipCore.h"

#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/engine/base/VectorMath.h"

void ClipCore::begin_block(const Binding& binding) {
    const WindowMasks& windows = *binding.record.window_masks;
    context_.format = {binding.record.fft_order, binding.record.sample_rate};
    context_.block_record = &binding.record;
    context_.memory = &binding.memory;
    context_.ceiling = windows.window;
    context_.bass_weight = windows.inv_window_raw;
    context_.excess_weight = windows.shape_over_window;
    context_.excess_gain = windows.overlap_gain;
    context_.high_frequency_edge = binding.high_frequency_edge;
    context_.mid_weights = binding.mid_weights;
    segments.clear();
    maskers.clear();
}

void ClipCore::analyse_block(const float* input, const float* reference) {
    reference_energy_ = 0.1f + vec::energy(reference, format().size());
    std::copy_n(input, format().size(), passes.pass_buffer(0));
    analyser.analyse(input, reference);
}

void ClipCore::preclip_block(float mid_rise_hz) {
    float* const block = passes.pass_buffer(0);
    preclip.split(block, mid_rise_hz);
    preclip.clip_bands();
    preclip.preclip_frames(block);
}

void ClipCore::read_output(float* output, int buffer) {
    std::copy_n(passes.pass_buffer(buffer), format().size(), output);
    output_level_ratio_ = std::sqrt((1 + vec::energy(output, format().size())) / reference_energy_);
}
