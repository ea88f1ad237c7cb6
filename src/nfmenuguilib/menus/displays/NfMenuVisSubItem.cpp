#include "nfmenuguilib/menus/displays/NfMenuVisSubItem.h"

#include "newframeworklib/texts/NfTitle.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nfmenuguilib/items/NfMenuItemSelector.h"
#include "nfmenuguilib/menus/displays/MenuDisplays.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

constexpr int kFixedChildren = 2;  // category and type

// Each further step of a choice is indented.
enum LineStyle { kCategoryStyle, kTypeStyle, kAudioCategoryStyle, kPatchPointStyle, kChannelStyle };

CStringAbbr Numbered(const char* titles, int number) {
    CStringAbbr title = MakeTitle(titles);
    title.SearchReplace("#", std::to_string(number).c_str());
    return title;
}

// The whole window for one display; for all of them when that one is off.
class CDisplayFullscreen : public CNfMenuFullscreen {
public:
    CDisplayFullscreen(CVoDivDisplayArea& area, CVoDivDisplay& display) : area_(area), display_(display) {}

    void OnEnter() override {
        if (display_.GetCurrentVis()) area_.SetOnlySlot(display_.GetIndex());
    }
    void OnLeave() override { area_.SetOnlySlot(CVoDivDispListMgr::kAllSlots); }

private:
    CVoDivDisplayArea& area_;
    CVoDivDisplay& display_;
};

}  // namespace

CNfMenuVisSubItem::CNfMenuVisSubItem(CNfMenuHost& host, CMenuDisplays& displays, CVoDivDisplay& display)
    : CNfMenuFolder(Numbered("Display # Options|Display # Opt|Disp # Opt", display.GetIndex() + 1)),
      host_(host),
      displays_(displays),
      display_(display) {}

void CNfMenuVisSubItem::Paint() {
    const int number = display_.GetIndex() + 1;
    CStringAbbr text = Numbered("Display #: No Selection|Display #: No Sel|Disp #: No Sel|Disp #: N/A", number);
    if (const CSelectorItem* const type = display_.GetVisSet().GetSelectedItem()) {
        text = type->text;
        text.PrependToAll(std::to_string(number) + ": ");
    }
    PaintLine({.text = text, .kind = MenuLineKind::SubMenu, .styleIndex = lineStyle});
}

void CNfMenuVisSubItem::OnEnter() {
    const int number = display_.GetIndex() + 1;
    category_ = &AddSelector(Numbered("Display # Category|Disp # Category|Disp # Cat", number), kCategoryStyle);
    type_ = &AddSelector(Numbered("Display # Type|Disp # Type", number), kTypeStyle);
    category_->SetList(&display_.GetCategorySet());
    ShowInstrument();
}

CNfMenuItemSelector& CNfMenuVisSubItem::AddSelector(const CStringAbbr& title, int style) {
    CNfMenuItemSelector& selector = Add<CNfMenuItemSelector>(title, style);
    selector.SetUserdata(&displays_.GetArea().GetSelectorUserdataMgr());
    return selector;
}

void CNfMenuVisSubItem::ShowInstrument() {
    type_->SetList(&display_.GetVisSet());
    settings_ = display_.GetCurrentSettings();
    ClearChildren(kFixedChildren);
    channels_.clear();
    if (settings_) {
        if (settings_->GetSourceMode() > 0) AddAudioSelectors();
        AddLabel();
        for (CNfParameter* const setting : settings_->GetPageParameters()) AddChild(host_.MakeItem(*setting));
    }
    AddLabel();
    Add<CDisplayFullscreen>(displays_.GetArea(), display_);
}

void CNfMenuVisSubItem::AddAudioSelectors() {
    CVoDivAudioSetHelperSSS& source = settings_->GetAudioSelection();
    source.RefreshSetTitles();
    AddSelector(MakeTitle("Select Category|Category|Cat"), kAudioCategoryStyle).SetList(&source.GetCategorySet());
    patchPoint_ = &AddSelector(MakeTitle("Select Patch Point|Patch Point|Patch"), kPatchPointStyle);

    const int count = settings_->GetSourceMode();
    for (int number = 1; number <= count; ++number) {
        const char* const titles = count == 1 ? "Select Audio Channel|Select Channel|Channel|Ch"
                                              : "Select Audio Channel #|Select Channel #|Channel #|Ch #";
        channels_.push_back(&AddSelector(Numbered(titles, number), kChannelStyle));
    }
    ShowAudioSource();
}

void CNfMenuVisSubItem::ShowAudioSource() {
    patchPoint_->SetList(settings_->GetAudioSelection().GetCurrentSetSet());
    for (int i = 0; CNfMenuItemSelector* const channel : channels_) channel->SetList(settings_->GetChannelSet(i++));
}

int CNfMenuVisSubItem::OnChildNotify(CNfMenuBase& sender, MenuNotice notice, int /*first*/, int /*second*/) {
    if (notice != MenuNotice::SelectionChanged) return 0;
    if (&sender == category_ || &sender == type_) {
        ShowInstrument();
        displays_.ApplyDisplay();
    } else {
        ShowAudioSource();
        settings_->ReconnectAudio();
    }
    GetOwnerMenu()->Redraw();
    return 0;
}

}  // namespace nfgui
