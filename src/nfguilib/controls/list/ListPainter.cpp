#include "nfguilib/controls/list/ListPainter.h"

#include "nfdraw/StretchIcon.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Pixel kBlack = 0xFF000000;
constexpr Pixel kWhite = 0xFFFFFFFF;
constexpr int kMonoIconThreshold = 150;  // of alpha
constexpr size_t kMostKeptIcons = 64;

}  // namespace

CListPainter::CListPainter(const CListControl& list)
    : list_(list), skin_(list.GetSkin()), params_(list.GetControlParams()) {}

const CTypeFace* CListPainter::GetTypeFace() const {
    return params_.typeFace ? params_.typeFace : skin_.GetTypeFace(TypeFaceKind::kCaption);
}

Rect CListPainter::GetInnerArea(Size size) const {
    const int border = params_.frameElement == Element::Plain ? 0 : 1;
    const Insets& frame = skin_.GetFrame(params_.frameElement, size).contentMargins;
    return Rect::Of(size).Shrunk(Insets::All(border)).Shrunk(frame).Shrunk(params_.margins);
}

void CListPainter::DrawFrame(const CBitmapDC& ground, const Rect& from) {
    frame_.Create(from.GetSize());
    if (skin_.IsMono()) {
        frame_.Clear(kBlack);
    } else {
        skin_.DrawElement({.target = &frame_,
                           .elementId = params_.frameElement,
                           .background = &ground,
                           .backgroundOrigin = from.Origin()});
    }
    picture_ = frame_;
    drawStates_.clear();
}

bool CListPainter::DrawEntry(const Entry& entry) {
    const Rect visible = entry.rect.Intersection(picture_.GetRect());
    if (visible.IsEmpty()) return false;
    const CListControlItem_Interface& item = entry.item;
    const TextColourPair colours = ChooseColours(entry);
    const bool isFramed = entry.isSelected || params_.frameAllEntries || item.IsHighlighted();
    const EntryDrawState state{colours.text, isFramed ? ChooseDrawFlags(entry) : 0, isFramed};
    if (const auto [drawn, isNew] = drawStates_.emplace(entry.slot, state); !isNew) {
        if (drawn->second == state) return false;
        drawn->second = state;
        picture_.CopyRect(frame_, visible, visible.Origin());
    }

    DrawGround(entry, state);
    const Rect room = entry.rect.Shrunk(skin_.GetFrame(GetEntryElement(), {}).contentMargins);
    if (item.GetIconId() <= SkinPicture::None) {
        DrawColumns(item, room, colours);
    } else if (item.IsIconBesideText()) {
        const auto [icon, text] = SplitRectAcross(room, room.height, 0);
        DrawIcon(item, icon);
        DrawColumns(item, text, colours);
    } else {
        DrawIcon(item, room);
    }
    return true;
}

Element CListPainter::GetEntryElement() const {
    return params_.elementId == Element::Default ? Element::MenuItem : params_.elementId;
}

bool CListPainter::IsGrey(const Entry& entry) const {
    return entry.item.IsDisabled() || list_.IsDisabled() || list_.IsGrayed();
}

uint32_t CListPainter::ChooseDrawFlags(const Entry& entry) const {
    const uint32_t grey = IsGrey(entry) ? DrawFlag::kSecondOn : 0;
    if (!params_.frameAllEntries) return grey;
    return grey | (entry.isSelected ? DrawFlag::kOn : entry.item.IsHighlighted() ? DrawFlag::kLatched : 0);
}

TextColourPair CListPainter::ChooseColours(const Entry& entry) const {
    const CSkinRowColours& colours = skin_.GetColours().list;
    if (list_.IsGrayed()) return entry.isSelected ? colours.greyedSelected : colours.disabled;
    if (entry.item.HasOwnColours()) return {entry.item.GetOwnTextColour(), entry.item.GetOwnShadowColour()};
    if (IsGrey(entry) && !entry.isSelected) return colours.disabled;
    if (IsGrey(entry)) return list_.IsDisabled() ? colours.greyedSelected : colours.disabledSelected;
    if (entry.item.UsesAltColours()) return colours.alternate;
    if (entry.isInSpotlight) return *entry.isInSpotlight ? colours.normal : colours.alternate;
    return entry.isSelected ? colours.selected : colours.normal;
}

void CListPainter::DrawGround(const Entry& entry, const EntryDrawState& state) {
    if (skin_.IsMono()) {
        picture_.FillRect(entry.rect, entry.isSelected || entry.item.IsHighlighted() ? kBlack : kWhite);
    } else if (state.isFramed) {
        skin_.DrawElement(
            {.target = &picture_, .rect = entry.rect, .elementId = GetEntryElement(), .drawFlags = state.drawFlags});
    }
}

void CListPainter::DrawIcon(const CListControlItem_Interface& item, const Rect& box) {
    if (box.IsEmpty()) return;
    if (icons_.size() >= kMostKeptIcons) icons_.clear();
    CBitmapDC& icon = icons_[{item.GetIconId(), box.width, box.height, item.GetIconScale()}];
    if (icon.IsEmpty()) {
        const CSkinBitmap source = skin_.GetBitmap(item.GetIconId(), box.GetSize());
        if (!source.bitmap) return;
        nfdraw::CStretchIcon stretched;
        stretched.Build(box, *source.bitmap, {.from = source.block, .scale = item.GetIconScale()});
        icon = stretched.GetBitmap();
    }
    if (!skin_.IsMono()) return CGuiUtil::Blit(picture_, box.Origin(), icon);
    picture_.CombineWith(icon, {}, box.Origin(), [](Pixel ink, Pixel under) {
        return nfdraw::AlphaOf(ink) > kMonoIconThreshold ? under ^ nfdraw::kColourMask : under;
    });
}

void CListPainter::DrawColumns(const CListControlItem_Interface& item, Rect room, TextColourPair colours) {
    CTextDrawParams text;
    text.typeFace = GetTypeFace();
    text.skin = &skin_;
    text.lines = params_.wrapText ? TextLines::Wrapped : TextLines::AsGiven;
    text.fit = item.GetTextFit();
    text.ink = skin_.IsMono() ? TextInk::Inverting : TextInk::Plain;
    text.textColour = skin_.IsMono() ? nfdraw::kColourMask : colours.text;
    text.shadowColour = colours.shadow;

    int index = 0;
    for (const CListControlColumn& column : params_.columnDefs) {
        if (column.width < 0 || room.width < 1) return;
        const auto [own, rest] =
            SplitRectAcross(room, column.width ? std::min(column.width, room.width) : room.width, 0);
        room = rest;
        text.box = own.Shrunk({.left = column.indent});
        text.horizontalAlign = column.align;
        text.text = item.GetColumnText(index++);
        CDrawText::DrawText(picture_, text);
    }
}

}  // namespace nfgui
