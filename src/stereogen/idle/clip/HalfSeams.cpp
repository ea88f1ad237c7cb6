#include "stereogen/idle/clip/HalfSeams.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "stereogen/base/windows/Windows.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr int kEncoderFactor = 4;  // rate of the encoder's tables over the base rate

}  // namespace

void HalfSeams::blend_half_edges(const ChannelPair& channels, int order, StereoEncoder& encoder, bool with_quadrature) {
    encoder_ = &encoder;
    order_ = order;
    with_quadrature_ = with_quadrature;
    const HalfEndFade fade = half_end_fade(order, encoder.shapes_sidebands());
    edge_length_ = fade.length;
    seam_reach_ = fade.plateau;
    save_and_blend(channels[0], 1 << order, left_);
    save_and_blend(channels[1], 1 << order, right_);
    if (with_quadrature) save_and_blend(encoder.quadrature(), kEncoderFactor << order, quadrature_);
}

void HalfSeams::save_and_blend(float* signal, int size, Edges& saved) const {
    std::copy_n(signal, edge_length_, saved.head.begin());
    std::reverse_copy(signal + size - edge_length_, signal + size, saved.tail.begin());
    fade_half_ends(signal, size, order_, encoder_->shapes_sidebands(), 1);
}

void HalfSeams::repair_seam(const ChannelPair& channels, const float* limits, float level) {
    const int size = 1 << order_;
    for (float* channel : channels) cross_fade_middle(channel, size);
    for (int k = 0; k < edge_length_; ++k) {
        restore(channels, k, left_.head[k], right_.head[k], level * limits[k]);
        restore(channels, size - 1 - k, left_.tail[k], right_.tail[k], level * limits[size - 1 - k]);
    }
    if (!with_quadrature_) return;
    float* const quadrature = encoder_->quadrature();
    cross_fade_middle(quadrature, kEncoderFactor * size);
    for (int k = 0; k < edge_length_; ++k) {
        const float limit = level * limits[k];
        quadrature[k] = std::clamp(quadrature_.head[k], -limit, limit);
        quadrature[kEncoderFactor * size - 1 - k] = std::clamp(quadrature_.tail[k], -limit, limit);
    }
}

// What the first half made of the samples behind the middle stands at the block's head, and what the second made of
// those before it at the tail.
void HalfSeams::cross_fade_middle(float* signal, int size) const {
    for (int k = -seam_reach_; k < seam_reach_; ++k) {
        const float first_half = k < 0 ? signal[size / 2 + k] : signal[k];
        const float second_half = k < 0 ? signal[size + k] : signal[size / 2 + k];
        const float progress = static_cast<float>(k + seam_reach_) / static_cast<float>(2 * seam_reach_);
        signal[size / 2 + k] =
            std::lerp(second_half, first_half, 0.5f + 0.5f * std::cos(std::numbers::pi_v<float> * progress));
    }
}

void HalfSeams::restore(const ChannelPair& channels, int position, float left, float right, float limit) const {
    float whole = 0, clipped = 0;
    for (int i = kEncoderFactor * position; i < kEncoderFactor * (position + 1); ++i) {
        const float composite = kEncoderFactor * encoder_->pilot_rds(false)[i] + left + right +
                                encoder_->subcarrier(false)[i] * (left - right);
        whole += composite;
        clipped += std::clamp(composite, -limit, limit);
    }
    const float kept = std::max(std::abs(clipped), 1e-8f);
    const float gain = kept / std::max(std::abs(whole), kept);
    channels[0][position] = std::clamp(left * gain, -limit, limit);
    channels[1][position] = std::clamp(right * gain, -limit, limit);
}
