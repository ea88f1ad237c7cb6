#pragma once

#include "stereogen/clip/engine/bands/BassLevelFit.h"
#include "stereogen/clip/engine/bands/BassRoom.h"
#include "stereogen/clip/engine/bands/ClipBands.h"
#include "stereogen/clip/engine/bands/ExcessEnvelope.h"

// First step of a four-band clip: cuts the bass and mid-bass bands, and works out a ceiling for the bass that keeps it
// from pushing the rest of the programme into the clipper.
class BassAnalyser {
public:
    BassAnalyser(const ClipContext& context, CeilingClipper& clipper, ClipBands& bands)
        : context_(context), bands_(bands), room_(context), fit_(context, clipper), envelope_(context) {}

    // Once a block, in this order. Spectrum is the block's.
    void cut_midbass(const float* spectrum);  // with the bass still in it
    void analyse_bass();

    const BassRoom& room() const { return room_; }

    BlockArray bass_clip_image;  // the bass band's ceiling by sample
    bool bass_dc_only = false;   // the block is so short that the bass band is a constant

    // For the meters, as shares of full scale.
    float bass_clip_factor = 1;
    float bass_clip_factor_lifted = 0;  // the most that a bass hit was given

private:
    void split_bass();
    void shape_ceiling();
    void follow_segments(float cap);
    bool remember_bass();             // true when it is rising
    float let_punch_pass();           // returns the largest lift
    void flatten_ceiling(float cap);  // idle: with less effort

    const ClipContext& context_;
    ClipBands& bands_;
    BassRoom room_;
    BassLevelFit fit_;
    ExcessEnvelope envelope_;
    BlockArray level_lowest_, level_highest_, excess_;
};
