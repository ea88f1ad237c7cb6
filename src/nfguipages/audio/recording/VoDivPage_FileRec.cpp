#include "nfguipages/audio/recording/VoDivPage_FileRec.h"

#include <algorithm>

#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelper.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperState.h"

namespace nfgui {
namespace {

constexpr double kLeastControlsShare = 0.35;
constexpr int kLeastPartPixels = 35;
constexpr int kCrampedSquarePixels = 3500, kCrampedPixels = 100;  // for each control; for all of them
constexpr int kCrampedSourcesPixels = 40;
constexpr int kStackedSourcesPixels = 120;

}  // namespace

CVoDivPage_FileRec::CVoDivPage_FileRec(CVoDivDisplayHelp* help) : help_(help) {}
CVoDivPage_FileRec::~CVoDivPage_FileRec() = default;

void CVoDivPage_FileRec::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    isInset = false;
    auto& state = dynamic_cast<CVoDivAudioSetHelperState&>(*GetBuilder().GetParams().pageState);
    sourceRows_ = state.GetLayoutSum();
    sources_ = std::make_unique<CVoDivAudioSetHelper>(state, GetManager(), GetSettings(), help_);
}

int CVoDivPage_FileRec::GetControlsHeight(const Rect& area) const {
    const int count = std::max(GetItemCount(), 1);
    const double share = std::max(static_cast<double>(count) / (count + sourceRows_), kLeastControlsShare);
    const double wanted = area.height * share;
    const bool isCramped =
        wanted * area.width / count < CDPI::Scaled(kCrampedSquarePixels) && wanted < CDPI::Scaled(kCrampedPixels);
    const int height = isCramped ? area.height - CDPI::Scaled(kCrampedSourcesPixels) : static_cast<int>(wanted);
    const int least = CDPI::Scaled(kLeastPartPixels);
    return std::max(std::min(std::max(height, least), area.height - least), 0);
}

void CVoDivPage_FileRec::Layout(const Rect& area, bool first) {
    const Rect inner = area.Shrunk(Insets::All(CVoDivPage::GetMargin(area)));
    const int gap =
        std::clamp(static_cast<int>(CDPI::Scaled(4) + (inner.height - CDPI::Scaled(130)) * 0.03), 0, CDPI::Scaled(8));
    const auto [controls, sources] = SplitRectDown(inner, GetControlsHeight(inner), gap);
    CVoDivPage::Layout(controls, first);
    sources_->Layout(sources, sources.height < CDPI::Scaled(kStackedSourcesPixels) + 2 * gap, gap);
}

}  // namespace nfgui
