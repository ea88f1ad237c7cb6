#include "flashferry/windows/Form.h"

#include <algorithm>

#include "nfguilib/controls/adjust/ProgressAdjustBarParams.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/skins/SkinBase.h"

namespace flashferry {
namespace {

using namespace nfgui;

// At 96 dpi.
constexpr int kGap = 6, kControlHeight = 36, kTextHeight = 22, kFrameAndTitleHeight = 64;

}  // namespace

bool CForm::Open(const std::string& title, int width, CPhysicalWindow* owner, bool isTool) {
    CMainWindowParams params = MakeParamsOver(owner);
    params.title = title;
    params.borderSizing = false;
    params.taskbarButton = params.minimisable = !owner;
    params.rect = Rect::Of({CDPI::Scaled(width), GetNeededHeight()});
    if (isTool && owner)
        params.centreRect = Rect::At({owner->GetWindowRect().Right(), owner->GetWindowRect().y}, params.rect.GetSize());
    return CreateBlocking(isTool ? nullptr : owner, params);
}

void CForm::AddItems() {
    const CTypeFace* const typeFace = GetSkin()->GetTypeFace(TypeFaceKind::kMessage);
    for (const Item& item : items_) {
        switch (item.kind) {
            case Kind::Button:
            case Kind::Check:
                AddButton(item.name, item.text).GetPushButtonParams()->buttonMode =
                    item.kind == Kind::Check ? ButtonMode::Toggle : ButtonMode::Push;
                break;
            case Kind::Edit:
            case Kind::Log: {
                CEditBoxParams& edit = *AddItem(ItemKind::EditBox, 0, item.name)->GetEditBoxParams();
                edit.typeFace = typeFace;
                edit.label = item.text;
                edit.text = "";
                edit.maxLength = 0;
                edit.multiLine = edit.readOnly = item.kind == Kind::Log;
                break;
            }
            case Kind::ScrollBar:
                AddItem(ItemKind::ScrollBar, 0, item.name);
                break;
            case Kind::Choice:
                AddItem(ItemKind::DropList, 0, item.name)->GetDropListParams()->placeholder = item.text;
                break;
            case Kind::Bar: {
                CProgressAdjustBarParams& bar = *AddItem(ItemKind::AdjustBar, 0, item.name)->GetAdjustBarParams();
                bar.text = item.text;
                bar.value = 0;
                bar.noDrag = true;
                bar.wheelEnabled = false;
                break;
            }
            default: {
                CStaticTextControlParams& label = *AddItem(ItemKind::StaticText, 0, item.name)->GetStaticTextParams();
                label.typeFace = typeFace;
                label.textBuffer.text = item.text;
                label.textBuffer.horizontalAlign = HorizontalAlign::Left;
                if (item.kind == Kind::Paragraph) label.textBuffer.lines = TextLines::Wrapped;
            }
        }
    }
}

int CForm::GetRowPitch(int row) const {
    int height = 0;
    for (const Item& item : items_) {
        const bool isText = item.kind == Kind::Text || item.kind == Kind::Paragraph;
        if (item.row == row && IsShown(item))
            height = std::max(height, item.lines * (isText ? kTextHeight : kControlHeight));
    }
    return height == 0 ? 0 : CDPI::Scaled(height + kGap);
}

int CForm::GetNeededHeight() const {
    int height = CDPI::Scaled(kFrameAndTitleHeight);
    for (int row = 0; row <= items_.back().row; ++row) height += GetRowPitch(row);
    return height;
}

void CForm::Rearrange() {
    if (!IsCreated()) return;
    Rect rect = GetPhysicalWindow().GetWindowRect();
    rect.height = GetNeededHeight();
    GetPhysicalWindow().SetRect(rect);
    Redraw();
}

void CForm::Layout(const Rect& /*area*/, bool first) {
    if (first) AddItems();
    const int gap = CDPI::Scaled(kGap);
    const Rect area = GetClientRect().Shrunk(Insets::All(2 * gap));
    for (int row = 0, top = area.y; row <= items_.back().row; top += GetRowPitch(row++)) {
        const auto shareOf = [&](const Item& item) { return item.row == row && IsShown(item) ? item.share : 0; };
        int total = 0, taken = 0;
        for (const Item& item : items_) total += shareOf(item);
        const auto edge = [&] { return area.x + (area.width + gap) * taken / std::max(total, 1); };
        for (const Item& item : items_) {
            const int left = edge();
            taken += shareOf(item);
            if (item.row == row)
                Get(item.name).SetRect(
                    shareOf(item) == 0 ? Rect() : Rect{left, top, edge() - left - gap, GetRowPitch(row) - gap});
        }
    }
    PlaceAll(first);
}

CPageLayoutItem& CForm::Get(const char* name) {
    return *FindItem(name);
}

void CForm::SetText(const char* name, const std::string& text) {
    if (!IsCreated() || Get(name).GetTextString() == text) return;
    Get(name).SetText(text);
    Get(name).Redraw(true);
}

void CForm::SetHidden(const char* name, bool isHidden) {
    hidden_.erase(name);
    if (isHidden) hidden_.insert(name);
}

void CForm::SetEnabled(const char* name, bool isEnabled) {
    if (IsCreated()) Get(name).GetControl()->Send({GM_DISABLE, !isEnabled});
}

}  // namespace flashferry
