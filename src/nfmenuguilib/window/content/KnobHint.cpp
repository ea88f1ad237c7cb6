#include "nfmenuguilib/window/content/KnobHint.h"

#include <algorithm>
#include <cstdlib>

#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

constexpr int kStepsForHint = 5;

std::string GetHintText(int mode) {
    const std::string lineEnd = mode == 2 || mode == 3 ? "\n" : "\n\n";
    return "Navigate by pushing the knob the way you want to go.\n\nUP" + lineEnd +
           "<----  BACK                    ENTER  ---->" + lineEnd + (mode == 3 ? "DOWN" : "DOWN\n");
}

}  // namespace

void CKnobHint::OnIdleTurn(CNfMenu& tree, int steps) {
    stepSum_ += std::abs(steps);
    if (stepSum_ < kStepsForHint) return;
    tree.ShowHint(GetHintText(mode_), {.horizontalAlign = HorizontalAlign::Centre, .useFirstFont = isMono_});
}

void CKnobHint::Forget() {
    stepSum_ = std::clamp(stepSum_ - 1, 0, kStepsForHint);
}

}  // namespace nfgui
