#include "nfguipages/displays/views/VoDivMeters.h"

#include <algorithm>
#include <utility>

#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kDelayOption = 1;
constexpr Size kLeastSizeForLabels = {120, 50};
constexpr int kSmallFace = 10, kUsualFace = 12, kLargeFace = 13;

// How the cells look, by the shorter side of the room that they share.
CVoDivMeterGroupConfig ChooseLook(int side, const CSkinBase& skin) {
    const bool isTiny = side < CDPI::Scaled(100), isSmall = side<CDPI::Scaled(190), isLarge = side> CDPI::Scaled(300);
    return {.style = isSmall ? Element::SmallWell : Element::Well,
            .typeFace = skin.GetTypeFace(isTiny    ? kSmallFace
                                         : isLarge ? kLargeFace
                                                   : kUsualFace),
            .groupGap = isTiny ? 1 : side / 100 + 1,
            .inset = isSmall   ? 1
                     : isLarge ? 3
                               : 2};
}

}  // namespace

bool CVoDivMeters::Reader::QueryOption(int option, int32_t* out) {
    if (option == kDelayOption) *out = delayMs;
    return option == kDelayOption;
}

void CVoDivMeters::OnAttach() {
    BindVis(placement_.vis);
    FetchFrame();
    DrawPanel();
    Layout();
    DrawTitle();
}

void CVoDivMeters::BindVis(CNfVis* vis) {
    if (vis == vis_) return;
    groups_.clear();
    if (vis_) vis_->UnregisterVisClient(&reader_);
    reader_.ResetData();
    vis_ = vis;
    if (!vis_) return;
    reader_.delayMs = GetHistoryDelayMs();
    vis_->RegisterVisClient(&reader_);
}

// True when there is a new one.
bool CVoDivMeters::FetchFrame() {
    const uint32_t before = reader_.data.time;
    reader_.delayMs = GetHistoryDelayMs();
    vis_->FetchDelayed(&reader_, reader_.delayMs);
    return reader_.data.time != before;
}

void CVoDivMeters::RedrawNow() {
    OnAttach();
    placement_.window->PresentRect(placement_.rect);
}

void CVoDivMeters::Redraw(bool present) {
    if (placement_.selected != isShownSelected_) return RedrawNow();
    const bool isNew = FetchFrame();
    if (reader_.sourcesChanged) {
        Layout();
        present = true;
    } else if (isNew) {
        for (const auto& group : groups_) group->RefreshAndPresent();
    }
    if ((isNew || present) && DrawTitle()) placement_.window->PresentRect(titleRect_);
    if (present) placement_.window->PresentRect(placement_.rect);
}

void CVoDivMeters::SetSelected(bool selected, bool immediately) {
    placement_.selected = selected;
    if (immediately && IsActive() && selected != isShownSelected_) RedrawNow();
}

void CVoDivMeters::DrawPanel() {
    const Rect& rect = placement_.rect;
    const CSkinBase& skin = GetSkin();
    isShownSelected_ = placement_.selected;
    background_ = placement_.window->GetBackBuffer().Cropped(rect);
    skin.DrawElement({.target = &background_,
                      .elementId = Element::Panel,
                      .drawFlags = isShownSelected_ ? DrawFlag::kOn : 0,
                      .panelStyle = true});
    ShowBackground(rect);
    shownTitle_.reset();

    Rect inside = rect;
    skin.ShrinkByFrame(inside, Element::Panel, rect.GetSize());
    const int margin = std::clamp((std::min(rect.width, rect.height) - 100) * 7 / 100, 0, 4);
    titleRect_ = {};
    contentRect_ = inside.Shrunk(Insets::All(margin));
    if (!IsLarge()) return;
    const int lineHeight = GetTypeFaceHeight(skin.GetTypeFace(PickFontId()));
    const auto [title, rest] = SplitRectDown(inside, skin.IsMono() ? lineHeight : lineHeight + 3 + margin / 2, 0);
    titleRect_ = title.Shrunk({margin + 4, skin.IsMono() ? 0 : 2, margin, 0});
    contentRect_ = rest.Shrunk({margin, 0, margin, margin});
}

void CVoDivMeters::ShowBackground(const Rect& area) const {
    CBitmapDC* const target = placement_.window->GetPhysicalWindow()->GetBitmap();
    if (target && !area.IsEmpty())
        target->CopyRect(background_, area.Moved(Point{} - placement_.rect.Origin()), area.Origin());
}

void CVoDivMeters::Layout() {
    reader_.sourcesChanged = false;
    groups_.clear();
    if (contentRect_.IsEmpty()) return;
    ShowBackground(contentRect_);
    const auto unscaled = [](int pixels) { return static_cast<int>(static_cast<float>(pixels) / CDPI::GetScale()); };
    const CNfMeterLayoutGrid* const grid =
        reader_.grids.FindGrid(unscaled(contentRect_.width), unscaled(contentRect_.height), false);

    CVoDivMeterGroupConfig config = ChooseLook(std::min(contentRect_.width, contentRect_.height), GetSkin());
    config.window = placement_.window;
    config.owner = this;
    config.background = &background_;
    for (MeterCell& cell : ArrangeMeterCells(reader_.data, grid, contentRect_)) {
        cell.hasLabels &= Rect::Of(placement_.rect.GetSize()).Contains(Rect::Of(kLeastSizeForLabels));
        config.backgroundOrigin = cell.rect.Origin() - placement_.rect.Origin();
        config.cell = std::move(cell);
        groups_.push_back(std::make_unique<CVoDivMeterGroup>(config));
    }
}

// A status text of the engine, such as the preset in use, takes the place of the instrument's title.
CStringAbbr CVoDivMeters::GetTitle() const {
    const CStringAbbr* title = &vis_->title;
    for (const CNfMeterSource& source : reader_.data.sources) {
        if (source.type != kNfMeterStatusText) continue;
        const auto item = std::ranges::find(source.items, kNfMeterText, &CNfMeterDataItem::kind);
        if (item == source.items.end()) continue;
        if (const auto* status = dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(item->GetExt()))
            title = &status->text;
    }
    return *title;
}

bool CVoDivMeters::DrawTitle() {
    CTextDrawParams text;
    text.text = GetTitle();
    CBitmapDC* const target = placement_.window->GetPhysicalWindow()->GetBitmap();
    if (!target || titleRect_.IsEmpty() || std::exchange(shownTitle_, text.text) == text.text) return false;
    ShowBackground(titleRect_);
    text.box = titleRect_;
    text.horizontalAlign = HorizontalAlign::Left;
    text.horizontalMargin = 0;
    text.typeFace = GetSkin().GetTypeFace(PickFontId());
    text.skin = &GetSkin();
    text.textColour = GetSkin().GetColours().display.text;
    text.shadow = false;
    CDrawText::DrawText(*target, text);
    return true;
}

}  // namespace nfgui
