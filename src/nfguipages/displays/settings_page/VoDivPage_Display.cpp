#include "nfguipages/displays/settings_page/VoDivPage_Display.h"

#include <algorithm>

#include "nfguilib/layout/Proportional.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/RestoreGround.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/settings_page/VoDivPage_CustomDisplay.h"

namespace nfgui {
namespace {

constexpr int kGap = 5;
constexpr int kLargestMargin = 10;

}  // namespace

CVoDivPage_Display::CVoDivPage_Display(CVoDivDisplay_Callback& displays) : displays_(displays) {}

CVoDivPage_Display::~CVoDivPage_Display() {
    displays_.SelectDisplay(-1);
}

void CVoDivPage_Display::Layout(const Rect& area, bool first) {
    if (first) {
        manager_ = displays_.GetCurrentDisplayMgr();
        for (CPageSelector* selector : {&displaySelector_, &categorySelector_, &visSelector_})
            selector->Init(GetManager(), GetSettings(), *this);
    }
    if (!manager_ || !manager_->GetCurrentDisplay()) return;
    const int margin = isInset ? std::min(std::min(area.width, area.height) / 20, kLargestMargin) : 0;
    PlaceSelectors(area.Shrunk(Insets::All(margin)));
    Synchronise(false);
}

void CVoDivPage_Display::PlaceSelectors(const Rect& area) {
    const bool isSingle = manager_->GetDisplayCount() == 1;
    isWide_ = area.width >= area.height * (isSingle ? 2 : 1.8);
    if (isSingle) {
        const auto [top, rest] = SplitRectDown(area, area.height * 30 / 100 + 15, kGap);
        const auto [categories, instruments] = SplitRectDownRatio(top, 0.5f, kGap);
        categorySelector_.SetRect(categories);
        visSelector_.SetRect(instruments);
        subPageArea_ = rest;
    } else if (isWide_) {
        const auto [left, rest] = SplitRectAcrossRatio(area, 0.35f, kGap);
        const auto [displays, choices] = SplitRectAcross(left, std::max(CDPI::Scaled(35), left.width * 30 / 100), kGap);
        displaySelector_.SetRect(displays);
        ShareAmongChoices(choices, false, CDPI::Scaled(80));
        subPageArea_ = rest;
    } else {
        const auto [top, rest] = SplitRectDown(area, area.height * 35 / 100 + 15, kGap);
        const auto [displays, choices] = SplitRectDownRatio(top, 0.25f, kGap);
        displaySelector_.SetRect(displays);
        ShareAmongChoices(choices, true, std::max(choices.height / 5, CDPI::Scaled(45)));
        subPageArea_ = rest;
    }
}

void CVoDivPage_Display::ShareAmongChoices(const Rect& area, bool vertical, int least) {
    const CVoDivDisplay& display = *manager_->GetCurrentDisplay();
    CLayout_Proportional shares{.weights = {display.GetCategoryCount(), display.GetLargestCategorySize()},
                                .rect = area,
                                .minimumLength = least,
                                .gap = kGap,
                                .vertical = vertical};
    shares.Arrange();
    categorySelector_.SetRect(shares.cells[0]);
    visSelector_.SetRect(shares.cells[1]);
}

void CVoDivPage_Display::Synchronise(bool present) {
    CVoDivDisplay* const display = manager_ ? manager_->GetCurrentDisplay() : nullptr;
    if (!display) return;
    displays_.SelectDisplay(display->GetIndex());
    displaySelector_.Show(&manager_->GetDisplaySet(), present);
    categorySelector_.Show(&display->GetCategorySet(), present);
    visSelector_.Show(&display->GetVisSet(), present);
    displays_.RefreshDisplays();
    UpdateSubPage(present);
}

void CVoDivPage_Display::UpdateSubPage(bool present) {
    CVoDivDisplaySettings* const settings = manager_->GetCurrentDisplay()->GetCurrentSettings();
    const Rect withOutlines = subPageArea_.Grown(Insets::All(kGap / 2));
    if (!subPage_ || &subPage_->GetSettings() != settings) {
        subPage_.reset();
        RestoreGround(GetManager(), withOutlines);
        if (settings)
            subPage_ = CVoDivPage_CustomDisplay::Create({*this, GetManager(), GetSettings(), displays_, *settings});
    }
    if (subPage_) {
        subPage_->Layout(subPageArea_, isWide_);
        subPage_->SetVisible(true);
    }
    if (present) GetManager().PresentRect(withOutlines);
}

void CVoDivPage_Display::OnSetVisible(bool visible) {
    if (subPage_) subPage_->SetVisible(visible);
}

bool CVoDivPage_Display::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_HELP) return notify.handled = AnswerHelp(notify);
    if (notify.kind != CN_SELECTIONMADE) return false;
    displays_.GetSelectorUserdataMgr().StoreAll();
    if (!displaySelector_.IsSenderOf(notify)) displays_.RebuildDisplays();
    Synchronise(true);
    return false;
}

bool CVoDivPage_Display::AnswerHelp(const CControlNotify& notify) const {
    CVoDivDisplayHelp* const help = displays_.GetOnlineHelp();
    COnlineHelpContent* const answer = notify.data.As<COnlineHelpContent>();
    if (!help || !answer || answer->answered) return false;
    const auto ask = [&](const CPageSelector& selector, DisplayPageList list) {
        const CSelectorItem* const item = selector.GetItemOf(notify);
        return item && help->GetDisplayPageHelp(list, *item, *answer);
    };
    return ask(displaySelector_, DisplayPageList::Display) || ask(categorySelector_, DisplayPageList::Category) ||
           ask(visSelector_, DisplayPageList::Instrument);
}

}  // namespace nfgui
