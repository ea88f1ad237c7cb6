#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "glisseo/filters/IntOnePoleCascade.h"
#include "speakercomp/core/SectionBank.h"

namespace speakercomp {

// The filters of one loudspeaker: its band limits, the bass that it hands to others, and its parametric bands.
class CChannelEQ {
public:
    struct Design {
        Design() = default;
        // The high-pass code is raised to the floor. Not for the audio thread.
        Design(const FilterBlock& block, int highPassFloor, int sampleRate);

        std::array<SectionDesign, 2> highPass{};  // fourth-order Linkwitz-Riley
        int32_t lowPassTarget = 0, redirectTarget = 0;
        std::array<SectionDesign, kEqBands> bands{};
    };

    CChannelEQ();

    // Audio thread. The design is borrowed until the next call.
    void Configure(const Design& design);
    void ProcessLowPass(std::span<int32_t> samples);
    // What lies below the redirect frequency before the high-pass is added to the bus, unless that is null.
    void ProcessHighPass(std::span<int32_t> samples, int32_t* bus);
    void ProcessBands(std::span<int32_t> samples) { bands_.Process(design_->bands, samples); }

private:
    const Design* design_ = nullptr;
    std::array<CIntOnePoleCascade, 2> lowPass_, redirect_;
    CSectionBank highPass_, bands_;
};

}  // namespace speakercomp
