#pragma once

#include <memory>

#include "nfguilib/graphics/MonoBuffer.h"

namespace nfgui {

class CGradient;

// The grain of brushed metal: noise that is smoothed along the rows.
class CBrushedAluminum {
public:
    // The same size always gives the same grain, so that pictures of windows can be compared.
    void Generate(Size size);
    const CMonoBuffer& GetNoise() const { return noise_; }

    // The one grain of the process, grown in powers of two to cover that size with room to spare. Any thread.
    static std::shared_ptr<const CBrushedAluminum> GetShared(Size size);

private:
    CMonoBuffer noise_;
};

struct CBrushedAluminumParams {
    int brightness = kFullLevel;
    float red = 1;
    float green = 0.98f;
    float blue = 0.95f;

    // --- Idle: no program switches these on ---
    const CGradient* sheen = nullptr;           // absent: a soft highlight
    const CMonoRenderParams* render = nullptr;  // instead of brightness and colour
};

// Fills the target with the grain under a slanted sheen. Its alpha becomes 0.
void RenderBrushedAluminum(CBitmapDC& target, const CBrushedAluminumParams& params);

}  // namespace nfgui
