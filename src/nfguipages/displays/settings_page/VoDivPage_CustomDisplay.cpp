#include "nfguipages/displays/settings_page/VoDivPage_CustomDisplay.h"

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {
namespace {

constexpr int kItemGap = 5;
constexpr float kItemShare = 0.4f;  // of the page, where there are audio selectors
constexpr int kDelayStripHeight = 50;

constexpr CLayout_SpaceEvenly_GridParams kItemGrid = {
    .aspect = 2, .minCellSize = {25, 5}, .gapAcross = 2, .gapDown = 2};

}  // namespace

std::unique_ptr<CVoDivPage_CustomDisplay> CVoDivPage_CustomDisplay::Create(const CVoDivCustomDisplayParams& params) {
    switch (params.settings.GetVis().GetKind()) {
        case eNfVis_Meters:
            return std::make_unique<CVoDivPage_Display_Meters>(params);
        case eNfVis_Graph:
            return std::make_unique<CVoDivPage_Display_Graph>(params);
        case eNfVis_Oscilloscope:
        case eNfVis_RTA:
        case eNfVis_PpSpectrum:
        case eNfVis_DataSpectrum:
            return std::make_unique<CVoDivPage_CustomDisplay>(params);
        default:
            return nullptr;
    }
}

CVoDivPage_CustomDisplay::CVoDivPage_CustomDisplay(const CVoDivCustomDisplayParams& params) : params_(params) {
    categories_.Init(params.window, params.pageSettings, *this);
    sets_.Init(params.window, params.pageSettings, *this);
    for (int i = 0; i < params.settings.GetSourceMode(); ++i)
        channels_.emplace_back().Init(params.window, params.pageSettings, *this);
}

CVoDivPage_CustomDisplay::~CVoDivPage_CustomDisplay() = default;

void CVoDivPage_CustomDisplay::Layout(const Rect& area, bool wide) {
    if (params_.settings.GetSourceMode() == CVoDivDisplaySettings::kNoAudio) return LayoutItems(area);
    const auto [items, selectors] = (wide ? SplitRectAcrossRatio : SplitRectDownRatio)(area, kItemShare, kItemGap);
    LayoutAudioSelectors(selectors, wide);
    LayoutItems(items);
}

void CVoDivPage_CustomDisplay::LayoutAudioSelectors(const Rect& area, bool wide) {
    const auto split = wide ? SplitRectAcrossRatio : SplitRectDownRatio;
    const auto [sources, channels] = channels_.empty() ? RectPair{area, {}} : split(area, 0.7f, kItemGap);
    const auto [categories, sets] = split(sources, wide ? 0.5f : 0.45f, kItemGap);
    categories_.SetRect(categories);
    sets_.SetRect(sets);
    CLayout_SpaceEvenly_Across row(channels, static_cast<int>(channels_.size()), kItemGap);
    for (CPageSelector& selector : channels_) selector.SetRect(row.NextCell());
    ShowAudioSelection(false);
}

void CVoDivPage_CustomDisplay::ShowAudioSelection(bool present) {
    CVoDivAudioSetHelperSSS& selection = params_.settings.GetAudioSelection();
    selection.RefreshSetTitles();
    categories_.Show(&selection.GetCategorySet(), present);
    sets_.Show(selection.GetCurrentSetSet(), present);
    for (int i = 0; CPageSelector & selector : channels_) selector.Show(params_.settings.GetChannelSet(i++), present);
}

void CVoDivPage_CustomDisplay::LayoutItems(const Rect& area) {
    const CNfParameterList& parameters = params_.settings.GetPageParameters();
    PlaceInGrid({parameters.begin(), parameters.end()}, area);
}

void CVoDivPage_CustomDisplay::PlaceInGrid(const std::vector<CNfParameter*>& parameters, const Rect& area) {
    if (parameters.empty() || area.IsEmpty()) return;
    CLayout_SpaceEvenly_Grid grid;
    grid.Arrange(area, static_cast<int>(parameters.size()), kItemGrid);
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (i == items_.size()) {
            CVoDivItemParams item = params_.page.MakeItemParams(parameters[i]);
            item.pageCallback = nullptr;  // it is not among the page's own items
            items_.push_back(std::make_unique<CVoDivItem>(item));
        }
        items_[i]->SetRect(grid.NextCell());
        items_[i]->Build();
        params_.callback.RefreshDisplays();
    }
}

void CVoDivPage_CustomDisplay::SetVisible(bool visible) {
    for (const auto& item : items_) item->SetVisible(visible);
}

bool CVoDivPage_CustomDisplay::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_HELP) return notify.handled = AnswerHelp(notify);
    if (notify.kind != CN_SELECTIONMADE) return false;
    params_.callback.GetSelectorUserdataMgr().StoreAll();
    ShowAudioSelection(true);
    params_.settings.ReconnectAudio();
    return false;
}

bool CVoDivPage_CustomDisplay::AnswerHelp(const CControlNotify& notify) const {
    CVoDivDisplayHelp* const help = params_.callback.GetOnlineHelp();
    COnlineHelpContent* const answer = notify.data.As<COnlineHelpContent>();
    if (!help || !answer || answer->answered) return false;
    const int number = static_cast<int>(notify.secondValue);
    CVoDivDisplaySettings& settings = params_.settings;
    if (const CSelectorItem* item = categories_.GetItemOf(notify)) {
        return help->GetCustomDisplayHelp({AudioSourceEntry::kCategory, *item, number}, *answer);
    }
    if (const CSelectorItem* item = sets_.GetItemOf(notify)) {
        CNfAudioSet* const set = settings.GetAudioSelection().GetSetOf(*item);
        return help->GetCustomDisplayHelp({AudioSourceEntry::kSet, *item, number, set}, *answer);
    }
    for (const CPageSelector& selector : channels_) {
        const CSelectorItem* const item = selector.GetItemOf(notify);
        if (!item) continue;
        CNfAudioSet* const set = settings.GetSelectedSet();
        CNfAudioChannel* const channel = set->GetChannel(settings.GetChannelGroup(), item->value);
        return help->GetCustomDisplayHelp({AudioSourceEntry::kChannel, *item, number, set, channel}, *answer);
    }
    return false;
}

void CVoDivPage_Display_Meters::LayoutItems(const Rect& area) {
    const auto* const meters = dynamic_cast<const CNfVisMeters*>(&GetSettings().GetVis());
    if (meters && meters->hideDelay) return;
    PlaceInGrid({&GetSettings().GetManager().GetMeterDelay()},
                {area.x, area.y, area.width, std::min(area.height, CDPI::Scaled(kDelayStripHeight))});
}

void CVoDivPage_Display_Graph::LayoutItems(const Rect& area) {
    const CNfParameterList& all = GetSettings().GetPageParameters();
    std::vector<CNfParameter*> parameters(all.begin(), all.end());
    std::erase(parameters, &GetSettings().GetManager().GetMeterDelay());
    PlaceInGrid(parameters, area);
}

}  // namespace nfgui
