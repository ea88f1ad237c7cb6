#include "nfguipages/audio/listening/VoDivPage_AudioMon.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/audio/listening/ListeningPost.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"

namespace nfgui {
namespace {

constexpr int kRefreshTag = 0x23102901;

constexpr int kShortPagePixels = 140, kNarrowSelectorPixels = 350, kLeastSelectorRowPixels = 22;
constexpr int kTallestRowPixels = 56, kStatusPixels = 30, kSwitchPixels = 90;
constexpr float kSymbolScale = 0.7F;

}  // namespace

CVoDivPage_AudioMon::CVoDivPage_AudioMon(FindPost findPost, CNfObjectServer& client, CVoDivDisplayHelp* help)
    : findPost_(std::move(findPost)), client_(client), help_(help) {}

void CVoDivPage_AudioMon::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    post_ = findPost_(GetBuilder().GetParams().outputNumber);
    if (post_ && !post_->GetAudioMgr()) post_ = nullptr;
    if (!post_) return;

    CVoDivAudio_AI& output = post_->GetOutput();
    const bool hasSurround = (client_.GetProductInfo().flags & (NfProduct::Has51Set | NfProduct::Has71Set)) != 0;
    enable_.parameter = output.GetEnableParameter();
    conversion_.parameter = output.GetConversionParameter();
    refresh_.parameter = output.GetRefreshParameter();
    downmix_.parameter = hasSurround ? output.GetDownmixParameter() : nullptr;
    volume_.parameter = output.GetVolumeParameter(0);
    buffer_.parameter = client_.GetAudioBufferParameter();
    status_.parameter = output.GetStatusParameter();

    for (CPageSelector* selector : {&devices_, &lists_, &categories_, &sets_}) {
        selector->Init(GetManager(), GetSettings(), *this, CPageSelector::Rows::FillTheRoom);
    }
    devices_.BecomeDropList();
}

void CVoDivPage_AudioMon::OnItemControlParams(CVoDivItem& /*item*/, int /*tag*/, CPushButtonParams& params) {
    params.hasImage = true;
    params.text = {};
    params.bitmapId = SkinPicture::TurnLarge;
    params.imageScale = kSymbolScale;
}

// --- Layout ---

void CVoDivPage_AudioMon::Layout(const Rect& area, bool first) {
    if (!post_) return;
    const Rect inner = isInset ? area.Shrunk(Insets::All(GetMargin(area))) : area;
    const int gap = GetSmallMargin(area);
    const bool isFlat = inner.height < CDPI::Scaled(kShortPagePixels) || inner.width > 5 * inner.height;
    const auto [selectors, widgets] =
        isFlat ? SplitRectAcrossRatio(inner, 0.4F, gap) : SplitRectDownRatio(inner, 0.3F, gap);
    ArrangeSelectors(selectors, gap);
    ArrangeWidgets(widgets, gap);
    for (Widget* const widget : {&enable_, &conversion_, &refresh_, &downmix_, &volume_, &buffer_, &status_}) {
        CreateOrPlaceItem(first, widget->item, widget->parameter, widget->rect, widget == &refresh_ ? kRefreshTag : 0);
    }
    RefreshSelectors(false);
}

// Side by side, or above each other where they would be too narrow. The sets always stand there, the others where there
// is a choice.
void CVoDivPage_AudioMon::ArrangeSelectors(const Rect& area, int gap) {
    const bool hasLists = post_->GetOutput().GetSourceList().entries.size() > 1;
    const bool hasCategories = post_->GetMostCategories() > 1;
    const int count = 1 + hasLists + hasCategories;
    const bool isStacked = area.width < count * CDPI::Scaled(kNarrowSelectorPixels) &&
                           area.height >= count * CDPI::Scaled(kLeastSelectorRowPixels) && area.width > 4 * area.height;
    CLayout_SpaceEvenly_Across cells(isStacked ? Transposed(area) : area, count, isStacked ? 0 : gap);
    const auto nextCell = [&] { return isStacked ? Transposed(cells.NextCell()) : cells.NextCell(); };
    lists_.SetRect(hasLists ? nextCell() : Rect{});
    categories_.SetRect(hasCategories ? nextCell() : Rect{});
    sets_.SetRect(nextCell());
}

//     switch  conversion  device  refresh          device              refresh
//     downmix   volume   buffer            or      switch   conversion
//     status                                       downmix  volume  buffer
//                                                  status
void CVoDivPage_AudioMon::ArrangeWidgets(const Rect& area, int gap) {
    const int rowCount = area.width >= 3.5 * area.height ? 2 : 3;
    const int statusHeight = std::min(CDPI::Scaled(kStatusPixels), area.height / (rowCount + 1));
    const int rowsHeight =
        std::min(area.height - statusHeight - gap, rowCount * (CDPI::Scaled(kTallestRowPixels) + gap));
    const RectPair parts = SplitRectDown(area, rowsHeight, gap);
    status_.rect = SplitRectDown(parts.second, statusHeight, 0).first;

    const CLayout_SpaceEvenly_Down rows(parts.first, rowCount, gap);
    Rect deviceRow = rows.GetCell(0), ownRow = rows.GetCell(1), lastRow = rows.GetCell(rowCount - 1);
    Rect& switchRow = rowCount == 2 ? deviceRow : ownRow;
    const auto takeLeft = [gap](Rect& row, Widget& widget, double width) {
        if (!widget.parameter) return;
        const RectPair pair = SplitRectAcross(row, static_cast<int>(width), gap);
        widget.rect = pair.first;
        row = pair.second;
    };
    const double choiceWidth = 0.2 * area.width + 100;
    const bool isSwitchAlone = rowCount == 3 && !conversion_.parameter;
    takeLeft(switchRow, enable_,
             isSwitchAlone ? area.width : std::max<double>(0.12 * area.width, CDPI::Scaled(kSwitchPixels)));
    takeLeft(switchRow, conversion_, rowCount == 3 ? switchRow.width : 0.55 * choiceWidth);
    takeLeft(lastRow, downmix_, std::min(choiceWidth, lastRow.width / 2.0));
    takeLeft(lastRow, volume_, buffer_.parameter ? (lastRow.width - gap) / 2 : lastRow.width);
    buffer_.rect = lastRow;

    const RectPair device = SplitRectAcrossRight(deviceRow, deviceRow.height, gap);
    devices_.SetRect(device.first.Grown(GetSkin().GetFrame(Element::Button, device.first.GetSize()).secondInsets));
    refresh_.rect = device.second;
}

// --- The selectors ---

CVoDivPage_AudioMon::Shown CVoDivPage_AudioMon::GetChoices() const {
    const CVoDivAudioDeviceList& devices = post_->GetOutput().GetDeviceList();
    Shown shown{.device = devices.selected,
                .list = post_->GetSelection().GetIndex(),
                .set = post_->GetAudioMgr()->GetChooser().GetSelectedSet()};
    for (const CVoDivAudioDevice& device : devices.entries) shown.deviceNames.push_back(device.name);
    return shown;
}

void CVoDivPage_AudioMon::RefreshSelectors(bool present) {
    shown_ = GetChoices();
    const CVoDivAudioDeviceList& devices = post_->GetOutput().GetDeviceList();
    deviceItems_.title = devices.prompt;
    deviceItems_.items.clear();
    for (const CVoDivAudioDevice& device : devices.entries) {
        deviceItems_.items.push_back({.text = device.title, .value = device.index});
    }
    deviceItems_.GetCurrentState()->index = devices.selected;

    listItems_.items.clear();
    for (const CVoDivAudioDevice& list : post_->GetOutput().GetSourceList().entries) {
        listItems_.items.push_back({.text = list.reference->GetTitle(), .value = list.index});
    }
    listItems_.SelectByValue(shown_.list);

    CVoDivAudioSetHelperSSS& chooser = post_->GetAudioMgr()->GetChooser();
    chooser.RefreshSetTitles();
    devices_.Show(&deviceItems_, present);
    lists_.Show(&listItems_, present);
    categories_.Show(&chooser.GetCategorySet(), present);
    sets_.Show(chooser.GetCurrentSetSet(), present);
}

void CVoDivPage_AudioMon::OnLocalAudioChanged() {
    if (post_ && GetChoices() != shown_) RefreshSelectors(true);
}

bool CVoDivPage_AudioMon::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_HELP) return notify.handled = AnswerHelp(notify);
    if (notify.kind != CN_SELECTIONMADE) return false;
    CVoDivAudio_AI& output = post_->GetOutput();
    if (devices_.IsSenderOf(notify)) {
        output.SelectDevice(static_cast<int>(notify.value));
    } else if (lists_.IsSenderOf(notify)) {
        post_->GetSelection().SetIndex(static_cast<int>(notify.value));
    } else {
        post_->GetAudioMgr()->ApplySelection(output);
    }
    if (lists_.IsSenderOf(notify) || categories_.IsSenderOf(notify)) RefreshSelectors(true);
    shown_ = GetChoices();
    return false;
}

bool CVoDivPage_AudioMon::AnswerHelp(const CControlNotify& notify) const {
    COnlineHelpContent* const answer = notify.data.As<COnlineHelpContent>();
    if (!help_ || !answer || answer->answered) return false;
    if (devices_.IsSenderOf(notify)) return help_->GetAudioMonHelp(nullptr, *answer);
    const auto ask = [&](const AudioSourceEntry& entry) { return help_->GetAudioMonHelp(&entry, *answer); };
    if (const CSelectorItem* item = lists_.GetItemOf(notify)) return ask({AudioSourceEntry::kAudioList, *item});
    if (const CSelectorItem* item = categories_.GetItemOf(notify)) return ask({AudioSourceEntry::kCategory, *item});
    const CSelectorItem* const item = sets_.GetItemOf(notify);
    return item && ask({AudioSourceEntry::kSet, *item, 0, post_->GetAudioMgr()->GetChooser().GetSetOf(*item)});
}

}  // namespace nfgui
