#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// The four bands of a block, and the crossovers between them in the order in which a four-band clip needs them. Each
// band is clipped before its upper flank is handed on to the next, so that distortion gets clipped again there.
class ClipBands {
public:
    explicit ClipBands(const ClipContext& context) : context_(context) {}

    BlockArray bass;        // below the bass split
    BlockArray midbass;     // up to 450 Hz
    BlockArray mid;         // up to 4.3 kHz
    OversampledArray high;  // the rest

    // In whole blocks the mid band begins to take over from the mid-bass here.
    static constexpr float kMidbassFadeHz = 400;

    // The mid band's lower edge, which moves up in short blocks with their coarse bins.
    float mid_edge_hz() const { return 500 + edge_offset_hz(); }

    // Around the clipping of the bass: above the bass split every bin takes the unclipped value if that is larger.
    void keep_unclipped_bass();
    void merge_bass_peaks();

    void move_bass_into_midbass();    // before the mid-bass is clipped
    void return_bass_from_midbass();  // afterwards

    // Spectrum is the block's.
    void cut_mid(const float* spectrum);
    void move_midbass_into_mid();
    void cut_high(const float* spectrum);  // with the top of the mid band

    // Around each clip of the high band. Its lower part is restored, for a reach of 1 up to 9.2 kHz and for 0 up
    // to 4.8.
    void keep_unclipped_high();
    void restore_lower_highs(float reach);

    void split_bass_again();  // once all bands are clipped

    void sum_midbass_and_mid(float* sum) const;
    void sum_below_high(float* sum) const;

private:
    float edge_offset_hz() const;

    const ClipContext& context_;
    BlockArray unclipped_, merged_, work_;
};
