#include "nfguipages/audio/VoDivPage_FwkAudio.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelper.h"

namespace nfgui {
namespace {

constexpr int kInsetPixels = 12;
constexpr int kShortPagePixels = 170;
constexpr int kColumnGapPixels = 8;
constexpr double kSharePerCompanion = 0.2;  // of the strip; the volume gets the rest

}  // namespace

CVoDivPage_FwkAudio::CVoDivPage_FwkAudio(CVoDivDisplayHelp* help) : help_(help) {}
CVoDivPage_FwkAudio::~CVoDivPage_FwkAudio() = default;

void CVoDivPage_FwkAudio::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    auto& state = dynamic_cast<CVoDivPage_FwkAudioState&>(*GetBuilder().GetParams().pageState);
    state.SelectFromParameter();  // it may have changed while no page was open
    sources_ = std::make_unique<CVoDivAudioSetHelper>(state, GetManager(), GetSettings(), help_);
    const auto allowed = [this](CNfParameter* each) { return each && GetHost().MayAccess(*each) ? each : nullptr; };
    enable_.parameter = allowed(state.GetCompanions().enable);
    follow_.parameter = state.GetFollow();
    volume_.parameter = allowed(state.GetCompanions().volume);
    downmix_.parameter = allowed(state.GetCompanions().downmix);
}

int CVoDivPage_FwkAudio::CountCompanions() {
    return static_cast<int>(std::ranges::count_if(GetAll(), [](const Companion* each) { return each->parameter; }));
}

void CVoDivPage_FwkAudio::Layout(const Rect& area, bool first) {
    Rect rest = isInset ? area.Shrunk(Insets::All(kInsetPixels)) : area;
    const int gap = std::clamp(static_cast<int>((rest.height - 130) * 0.03 + 4), 1, 8);
    const bool isShort = CountCompanions() > 0 && rest.height < CDPI::Scaled(kShortPagePixels);
    if (CountCompanions() > 0) rest = isShort ? ArrangeBeside(rest, gap) : ArrangeAbove(rest, gap);
    for (Companion* const each : GetAll()) CreateOrPlaceItem(first, each->item, each->parameter, each->rect);
    sources_->Layout(rest, isShort, gap);
}

Rect CVoDivPage_FwkAudio::ArrangeBeside(const Rect& area, int gap) {
    const int count = CountCompanions();
    const auto [column, rest] = SplitRectAcrossRatio(area, count > 1 ? 0.25f : 0.2f, kColumnGapPixels);
    CLayout_SpaceEvenly_Down cells(column, count, gap);
    for (Companion* const each : GetAll()) {
        if (each->parameter) each->rect = cells.NextCell();
    }
    return rest;
}

// From the right of the strip: volume, downmix, and the two switches in what is left.
Rect CVoDivPage_FwkAudio::ArrangeAbove(const Rect& area, int gap) {
    const int height = CDPI::Scaled(static_cast<int>(std::clamp((area.height - 160) * 0.2 + 31, 30.0, 50.0)));
    const RectPair rows = SplitRectDown(area, height, gap);
    Rect strip = rows.first;
    const auto takeRight = [&](Companion& companion, double keptWidth) {
        const RectPair parts =
            keptWidth > 0 ? SplitRectAcross(strip, static_cast<int>(keptWidth), gap) : RectPair{{}, strip};
        companion.rect = parts.second;
        strip = parts.first;
    };
    const int switchCount = (enable_.parameter != nullptr) + (follow_.parameter != nullptr);
    if (volume_.parameter) {
        const double kept = strip.width * kSharePerCompanion * (CountCompanions() - 1);
        takeRight(volume_, kept > 0 ? std::max<double>(kept, CDPI::Scaled(150)) : 0);
    }
    if (downmix_.parameter) takeRight(downmix_, strip.width * (switchCount == 0 ? 0 : switchCount == 1 ? 0.4 : 0.6));
    CLayout_SpaceEvenly_Across cells(strip, std::max(switchCount, 1), gap);
    for (Companion* const each : {&enable_, &follow_}) {
        if (each->parameter) each->rect = cells.NextCell();
    }
    return rows.second;
}

}  // namespace nfgui
