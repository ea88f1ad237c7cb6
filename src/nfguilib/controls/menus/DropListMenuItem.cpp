#include "nfguilib/controls/menus/DropListMenuItem.h"

#include "nfdraw/StretchIcon.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kSeparatorLevel = 64;
constexpr Pixel kMonoSeparatorColour = 0xFFFFFF;

TextColourPair ChooseColours(const CSkinRowColours& colours, const CDropListItem& entry,
                             const CDropListMenuItem::Look& look) {
    if (entry.grayed) return look.isCurrent ? colours.greyedSelected : colours.disabled;
    if (look.isDifferent) return colours.alternate;
    if (look.isCurrent) return colours.selected;
    return entry.inactive ? colours.inactive : colours.normal;
}

void DrawSeparator(CBitmapDC& row, const CSkinBase& skin) {
    const Rect lowerHalf = row.GetRect().Shrunk({.top = row.GetHeight() / 2});
    if (skin.IsMono())
        return row.DrawHLine(0, row.GetWidth(), lowerHalf.y, kMonoSeparatorColour);  // it has no such element
    skin.DrawElement(
        {.target = &row, .rect = lowerHalf, .elementId = Element::Separator, .drawLevel = kSeparatorLevel});
}

void DrawIcon(CBitmapDC& row, const CSkinBase& skin, const CDropListItem& entry) {
    const Rect box = {2, 1, row.GetHeight() - 2, row.GetHeight()};
    const CSkinBitmap picture = skin.GetBitmap(entry.iconId, box.GetSize());
    if (!picture.bitmap || box.IsEmpty()) return;
    nfdraw::CStretchIcon icon;
    icon.Build(box, *picture.bitmap, {.from = picture.block, .scale = entry.iconScale});
    icon.Draw(row);
}

void DrawEntry(CBitmapDC& row, const CSkinBase& skin, const CDropListItem& entry, const CDropListMenuItem::Look& look) {
    if (entry.separator) DrawSeparator(row, skin);
    if (entry.IsBlank()) return;
    if (look.isCurrent) skin.DrawElement({.target = &row, .elementId = Element::MenuItem});
    if (entry.hasIcon) DrawIcon(row, skin, entry);

    const TextColourPair colours = ChooseColours(skin.GetColours().menu, entry, look);
    CTextDrawParams caption;
    caption.text = entry.text;
    caption.box = row.GetRect().Shrunk({.left = look.hasIconColumn ? row.GetHeight() + 1 : 0});
    caption.horizontalAlign = look.hasIconColumn ? HorizontalAlign::Left : HorizontalAlign::Centre;
    caption.fit = TextFit::ShortenThenShrink;
    caption.typeFace = look.typeFace;
    caption.skin = &skin;
    caption.textColour = colours.text;
    caption.shadowColour = colours.shadow;
    CDrawText::DrawText(row, caption);
}

}  // namespace

void CDropListMenuItem::Draw(CVirtualWindowManager& manager, const CDropListItem* entry, const Look& look) const {
    if (rect.IsEmpty()) return;
    CBitmapDC row = manager.GetBackBuffer().Cropped(rect);
    if (entry) DrawEntry(row, *manager.GetSkin(), *entry, look);
    manager.GetPhysicalWindow()->Present(row, row.GetRect(), rect.Origin());
}

}  // namespace nfgui
