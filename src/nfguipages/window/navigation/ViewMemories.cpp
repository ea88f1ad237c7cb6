#include "nfguipages/window/navigation/ViewMemories.h"

#include <cmath>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/Handlers.h"

namespace nfgui {
namespace {

constexpr CWindowSelector::LeastCell kLeastButton = {20, 0.5f};
constexpr double kStoredWhole = 1e6;  // fractions are stored in millionths

int ToStored(double fraction) {
    return static_cast<int>(std::ceil(fraction * kStoredWhole - 0.001));  // upwards, since positions are cut to pixels
}

}  // namespace

CViewMemories::CViewMemories(CWindowContext& context, std::function<void(int memory)> onRecall)
    : context_(context),
      onRecall_(std::move(onRecall)),
      selector_(context, kLeastButton,
                {.onChosen = [this] { OnChosen(); },
                 .onHelp =
                     [this](int memory, COnlineHelpContent& answer) {
                         return context_.help && context_.help->GetMemoryHelp(memory, answer);
                     }}),
      splits_{std::make_unique<CSplitHandle>(), std::make_unique<CSplitHandle>()} {
    for (int number = 1; number <= std::max(context.params.memoryCount, 1); ++number) {
        AddSelectorItem(list_, MakeTitle(FormatString("View Memory %i|%i", number, number).c_str(),
                                         FormatString("Memory %i", number).c_str()));
    }
    SetSelection(list_, 0);
    ties_.Bind(list_, "sssMemory", context.GetSection("Selectors"));
    LoadSplits();
}

int CViewMemories::GetCurrent() const {
    return GetSelection(list_);
}

void CViewMemories::OnChosen() {
    ties_.Store(list_);
    LoadSplits();
    onRecall_(GetCurrent());
}

CVirtualPreset_item* CViewMemories::GetSplitItem(int split) const {
    const std::string key = FormatString("CurSplitFraction%s_mem%i", split == kMenu ? "2" : "", GetCurrent());
    return context_.GetUiSection()->FindOrAddItemWith(key.c_str(), ToStored(context_.params.splitFractions[split]));
}

void CViewMemories::LoadSplits() {
    for (const int split : {kDisplays, kMenu}) {
        splits_[split]->SetRatio(CVirtualPreset_item::GetInt(GetSplitItem(split)) / kStoredWhole);
    }
}

void CViewMemories::SetWindowSize(Size window) {
    window_ = window;
    splits_[kDisplays]->SetRange(-3, window.height - CDPI::Scaled(context_.compactHeader.twoRows ? 165 : 130));
    const int leastMenuHeight = CDPI::Scaled(50);
    splits_[kMenu]->SetRange(leastMenuHeight, std::max(window.height - GetDisplayHeight() - 71, leastMenuHeight));
}

int CViewMemories::GetDisplayHeight() const {
    return context_.GetTree().GetVisListCount() > 0 ? splits_[kDisplays]->GetPosition() : 0;
}

void CViewMemories::Place() {
    const WindowRegions& regions = context_.regions;
    selector_.Show(&list_, regions.memoryStrip);
    PlaceSplit(kDisplays, context_.GetTree().GetVisListCount() > 0 ? regions.displayGrip : Rect{});
    PlaceSplit(kMenu, regions.menuGrip);
}

void CViewMemories::PlaceSplit(int split, const Rect& rect) {
    if (rect.IsEmpty()) return splits_[split]->Close();
    CSplitHandleParams params;
    params.manager = &context_.GetManager();
    params.notifyTarget = this;
    params.userData = split;
    params.rect = rect;
    params.gripMargins = {CDPI::Scaled(4), CDPI::Scaled(8), CDPI::Scaled(4), CDPI::Scaled(8)};
    splits_[split]->Create(params);
}

bool CViewMemories::OnControlNotify(CControlNotify& notify) {
    const bool isUpper = notify.userData == kDisplays;
    if (notify.kind == CN_DRAGSTART) menuHeightAtPress_ = GetMenuHeight();
    if (notify.kind == CN_DRAG) {
        if (isUpper) {  // the menu keeps its height, although its range follows the displays
            SetWindowSize(window_);
            splits_[kMenu]->SetPosition(menuHeightAtPress_);
        }
        for (const int split : {kDisplays, kMenu}) {
            CVirtualPreset_item::SetInt(GetSplitItem(split), ToStored(splits_[split]->GetRatio()));
        }
        isSplitMoved_ = context_.params.slowSplitMoves;
        if (!isSplitMoved_) context_.Request(CWindowContext::Update::Everything);
    }
    COnlineHelpContent* const answer = notify.kind == CN_HELP ? notify.data.As<COnlineHelpContent>() : nullptr;
    return answer && context_.help && context_.help->GetDragHandleHelp(isUpper, *answer);
}

}  // namespace nfgui
