#include "stereogen/clip/composite/CompositePasses.h"

#include <algorithm>
#include <bit>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/composite/CompositeKernels.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr int kEncoderFactor = 4;
constexpr float kTaperFromHz = 17500, kTaperToHz = 18700;

int order_at(const PartRange& range, int factor) {
    return range.order + std::countr_zero(static_cast<unsigned>(factor));
}

}  // namespace

bool CompositePasses::clip_pass_x4(const Pass& pass) {
    return run(pass, {.factor = 4});
}

bool CompositePasses::clip_pass_x16(const Pass& pass, const RfMaskStep::Iteration* rf) {
    if (rf) {
        rf_mask_.prepare(*rf, *context_.record, context_.settings(), *context_.encoder, context_.assistant != nullptr);
    }
    return run(pass, {.factor = 16, .rf = rf});
}

void CompositePasses::clip_pass_x4_rows4(const Pass& pass) {
    run(pass, {.factor = 4, .plain_clamp = true});
}

void CompositePasses::warm_up_quadrature(const Pass& pass) {
    run(pass, {.factor = 8, .quadrature_only = true});
}

bool CompositePasses::run(const Pass& pass, const Form& form) {
    const float* const limits = pass.limits ? pass.limits : context_.record->window_masks->window;
    run_part(kWholeBlock, pass, form, limits, pass.spectra_wanted);
    return pass.spectra_wanted;
}

void CompositePasses::run_part(BlockPart part, const Pass& pass, const Form& form, const float* limits,
                               bool return_spectra) {
    const int size = context_.format().size();
    const PartRange range(part, context_.format().order);
    StereoEncoder& encoder = *context_.encoder;
    for (int c = 0; c < 2; ++c) resample(range, pass.channels[c], 1, upsampled_[c], kEncoderFactor);
    encoder.ComposeMpx(part, upsampled_[0], upsampled_[1], size, kEncoderFactor, pass.use_quadrature);
    if (form.factor == kEncoderFactor) {
        clip(range, upsampled_[0], pass, form, limits);
    } else {
        resample(range, upsampled_[0], kEncoderFactor, composite_hi_, form.factor);
        clip(range, composite_hi_, pass, form, limits);
        if (form.rf) rf_mask_.run(part, composite_hi_, limits);
        resample(range, composite_hi_, form.factor, upsampled_[0], kEncoderFactor);
    }
    encoder.DemodulateMpx(part, upsampled_[0], upsampled_[1], size, kEncoderFactor, pass.use_quadrature,
                          context_.settings().allow_quadrature, form.quadrature_only);
    if (form.quadrature_only) return;
    if (form.factor == 16 && !form.plain_clamp) clip_channels(part, pass, limits);
    return_to_base(range, pass.channels, return_spectra);
}

// Factors are rates over the base rate. The amplitude goes with their inverse.
void CompositePasses::resample(const PartRange& range, const float* source, int from_factor, float* destination,
                               int to_factor) {
    fft_resample(source + from_factor * range.begin, order_at(range, from_factor),
                 destination + to_factor * range.begin, order_at(range, to_factor), spectra_[range.memory]);
}

void CompositePasses::clip(const PartRange& range, float* composite, const Pass& pass, const Form& form,
                           const float* limits) {
    const ClipRows rows{.samples = composite + form.factor * range.begin,
                        .limits = limits + range.begin,
                        .scale = 2 * pass.level / static_cast<float>(form.factor),
                        .rows = range.size,
                        .row_length = form.factor};
    float* const memory = clip_side_ + form.factor * range.begin;
    if (form.plain_clamp) {
        clip_hard(rows);
    } else if (pass.fraction) {
        clip_partial(rows, *pass.fraction);
    } else if (pass.round == 1) {
        clip_hard_residual(rows, memory);
    } else {
        clip_compensating(rows, memory, knee_cap(pass.progress));
    }
}

// Of a decoded channel. Its start is the spectrum at the base rate, with the amplitude of that rate.
float* CompositePasses::band_limited_spectrum(const PartRange& range, int channel) {
    const BlockFormat& format = context_.format();
    const auto edge = [&](float hz) {
        return static_cast<int>(format.position(hz)) / 2 * (2 * range.size / format.size());
    };
    const int begin = edge(kTaperFromHz), end = edge(kTaperToHz), top = range.size / 2;
    float* const spectrum = spectra_[range.memory];
    fft_forward(upsampled_[channel] + kEncoderFactor * range.begin, spectrum, order_at(range, kEncoderFactor), top + 1);
    for (int k = begin; k <= top; ++k) {
        vec::scale_bin(spectrum, k,
                       static_cast<float>(std::max(0, end - k)) / (static_cast<float>(end - begin) + 0.5f));
    }
    spectrum[2 * top + 1] = 0;
    return spectrum;
}

void CompositePasses::return_to_base(const PartRange& range, const ChannelPair& channels, bool return_spectra) {
    for (int c = 0; c < 2; ++c) {
        const float* const spectrum = band_limited_spectrum(range, c);
        if (return_spectra) {
            std::copy_n(spectrum, range.size + 2, channels[c]);
        } else {
            fft_inverse(spectrum, channels[c] + range.begin, range.order);
        }
    }
}
