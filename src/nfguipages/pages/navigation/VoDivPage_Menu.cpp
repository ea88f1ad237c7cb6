#include "nfguipages/pages/navigation/VoDivPage_Menu.h"

#include "nfguipages/pages/navigation/Selections.h"

namespace nfgui {
namespace {

constexpr int kInsetPixels = 15;
constexpr int kTallestButton = 130;  // at 96 dpi

// Above the buttons, and as much below them, so that none is taller than that.
int GetSpareHeight(const CSelectorParams& params, int count) {
    const SelectorGrid grid = FitGrid(params, count);
    return grid.fits ? std::max(params.rect.height - grid.rows * CDPI::Scaled(kTallestButton), 0) / 2 : 0;
}

}  // namespace

void CVoDivPage_Menu::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    CSelectorItemList* const selection = GetMenu().selection;
    if (!selection) return;
    SelectIndexIn(selection, -1);
    choices_.items = selection->items;
    choices_.title = GetTitle();
}

void CVoDivPage_Menu::Layout(const Rect& area, bool /*first*/) {
    CSelectorParams& params = selector_->defaultParams;
    SetupControlParams(params);
    GetSettings().SetupChoiceParams(params);
    params.minGridAspect = 1.3f;
    params.maxGridRows = 16;
    params.allowTallGrid = true;
    params.rect = isInset ? area.Shrunk(Insets::All(kInsetPixels)) : area;
    // In a lower rectangle fewer rows may do, which leaves more to spare.
    while (const int spare = GetSpareHeight(params, static_cast<int>(choices_.items.size()))) {
        params.rect = params.rect.Shrunk({0, spare, 0, spare});
    }
    if (!choices_.items.empty()) selector_->Update(choices_, false);
}

bool CVoDivPage_Menu::OnControlNotify(CControlNotify& notify) {
    if (notify.kind != CN_SELECTIONMADE) return CVoDivPage::OnControlNotify(notify);
    Descend(static_cast<int>(notify.secondValue));
    return true;
}

// The level below starts without a selection, so that its menu is the next page.
void CVoDivPage_Menu::Descend(int index) {
    CVoDivNavigation& navigation = GetHost().GetNavigation();
    SelectIndexIn(GetMenu().selection, index);
    if (GetMenu().level == CVoDivMenu::Level::Instances) SelectIndexIn(navigation.GetCoreList(index), -1);
    if (GetMenu().level == CVoDivMenu::Level::Cores) {
        SelectIndexIn(navigation.GetPageList(SelectedIndexOf(&navigation.GetInstanceList()), index), -1);
    }
    navigation.OnNavigated();
}

}  // namespace nfgui
