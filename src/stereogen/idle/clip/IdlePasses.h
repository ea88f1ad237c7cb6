#pragma once

#include "stereogen/clip/composite/CompositePasses.h"
#include "stereogen/idle/clip/HalfSeams.h"
#include "stereogen/idle/clip/IdleCeilingClipper.h"

// Composite passes at further rates, that can clip left and right themselves as well, and that run as two halves of the
// block when there is an assistant.
class IdlePasses : public CompositePasses {
public:
    explicit IdlePasses(const CompositeContext& context);

    bool clip_pass_x8(const Pass& pass) { return run(pass, {.factor = 8}); }
    void clip_pass_x16_rows16(const Pass& pass) { run(pass, {.factor = 16, .plain_clamp = true}); }

private:
    bool run(const Pass& pass, const Form& form) override;
    void clip_channels(BlockPart part, const Pass& pass, const float* limits) override;

    HalfSeams seams_;
    std::array<IdleCeilingClipper, 2> clippers_;
    std::array<BlockArray, 2> copies_;
};
