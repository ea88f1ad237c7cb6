#pragma once

#include "stereogen/clip/schedule/IterationLoop.h"
#include "stereogen/idle/clip/ClipProbe.h"
#include "stereogen/idle/clip/IdlePasses.h"

// The iterations with all the variants of ClipIdleSettings.
class IdleLoop : public IterationLoop {
public:
    struct Variant : Plan {
        bool oversample = false;  // allows passes at 8 and 16 times the rate
        int x16_from = 0;         // without RF mask, earlier iterations run at 8 times the rate
        PassPlan clean_up;
        std::array<float, 2> boost{};  // more allowance in the frames, by channel
        bool mask_alt = false;         // mask_on with fewer measurements
    };

    IdleLoop(const CompositeContext& context, IdlePasses& passes)
        : IterationLoop(context, passes), all_passes_(passes) {}

    [[nodiscard]] int run_variant(const Variant& variant);

    ClipObserver* observer = nullptr;  // for developers

private:
    void prepare_channels(int iteration, int buffer) override;
    bool clip(int iteration, int buffer, const Plan& plan) override;
    PassPlan clean_up(int channel, const Plan& plan) const override;

    void show(int stage, int buffer) const;

    IdlePasses& all_passes_;
    Variant variant_;
    int last_factor_ = 0;  // of the pass before, whose memory the next one may use
    int round_ = 0;        // passes in a row at that rate
};
