#include "nfguilib/frames/PageLayoutItem.h"

#include "nfguilib/controls/ControlFrame.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/buttons/RadioButtons.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {

// A control of whatever kind, and the record that it is created from.
class CPageLayoutItem::CContent {
public:
    virtual ~CContent() = default;
    virtual CWindowMessageCallback& GetControl() = 0;
    virtual CUiControlParams& GetRecord() = 0;
    virtual CUiControlParams& GetControlsCopy() = 0;
    virtual void Create() = 0;
    virtual void Destroy() = 0;
};

template <class Control, class Params>
class CPageLayoutItem::CContentOf final : public CContent {
public:
    CWindowMessageCallback& GetControl() override { return *control_; }
    CUiControlParams& GetRecord() override { return record_; }
    CUiControlParams& GetControlsCopy() override { return control_->GetControlParams(); }
    void Create() override { control_->Create(record_); }
    void Destroy() override { control_->Destroy(); }

private:
    Params record_;
    const std::unique_ptr<Control> control_ = std::make_unique<Control>();
};

std::unique_ptr<CPageLayoutItem::CContent> CPageLayoutItem::MakeContent(ItemKind kind) {
    switch (kind) {
        case ItemKind::EditBox:
            return std::make_unique<CContentOf<CEditBox, CEditBoxParams>>();
        case ItemKind::DropList:
            return std::make_unique<CContentOf<CDropList, CDropListParams>>();
        case ItemKind::List:
            return std::make_unique<CContentOf<CListControl, CListControlParams>>();
        case ItemKind::PushButton:
            return std::make_unique<CContentOf<CPushButton, CPushButtonParams>>();
        case ItemKind::AdjustBar:
            return std::make_unique<CContentOf<CProgressAdjustBar, CProgressAdjustBarParams>>();
        case ItemKind::RadioButtons:
            return std::make_unique<CContentOf<CRadioButtons, CRadioButtonsParams>>();
        case ItemKind::StaticText:
            return std::make_unique<CContentOf<CStaticTextControl, CStaticTextControlParams>>();
        case ItemKind::Keyboard:
            return std::make_unique<CContentOf<COnScreenKeyboard, COnScreenKeyboardParams>>();
        case ItemKind::Bitmap:
            return std::make_unique<CContentOf<CBitmapControl, CBitmapControlParams>>();
        case ItemKind::ScrollBar:
            return std::make_unique<CContentOf<CScrollBarControl, CScrollBarControlParams>>();
        case ItemKind::Frame:
            break;
    }
    return std::make_unique<CContentOf<CControlFrame, CUiControlParams>>();
}

CPageLayoutItem::CPageLayoutItem(ItemKind kind, const CUiControlParams& itemTemplate)
    : kind_(kind), content_(MakeContent(kind)) {
    content_->GetRecord() = itemTemplate;
    content_->GetControl().layoutItem = this;
}

CPageLayoutItem::~CPageLayoutItem() {
    content_->GetControl().layoutItem = nullptr;
}

void CPageLayoutItem::CreateControl() {
    if (IsCreated()) return;
    if (parentItem) content_->GetRecord().parent = parentItem->GetControl();
    GetControl()->name = name;
    content_->Create();
}

void CPageLayoutItem::DestroyControl() {
    content_->Destroy();
}

CUiControlBase* CPageLayoutItem::GetControl() const {
    if (COnScreenKeyboard* const keyboard = GetOnScreenKeyboard()) return &keyboard->GetList();
    return static_cast<CUiControlBase*>(&content_->GetControl());
}

CUiControlParams* CPageLayoutItem::GetParams() const {
    return IsCreated() ? &content_->GetControlsCopy() : &content_->GetRecord();
}

void CPageLayoutItem::SendToControl(const WindowMessage& message) {
    if (IsCreated()) content_->GetControl().Send(message);
}

// --- By kind ---------------------------------------------------------------------------------------------------------

template <class Control>
Control* CPageLayoutItem::ControlIf(ItemKind kind) const {
    return kind == kind_ ? static_cast<Control*>(&content_->GetControl()) : nullptr;
}

template <class Params>
Params* CPageLayoutItem::ParamsIf(ItemKind kind) const {
    return kind == kind_ ? static_cast<Params*>(GetParams()) : nullptr;
}

CEditBox* CPageLayoutItem::GetEditBox() const {
    return ControlIf<CEditBox>(ItemKind::EditBox);
}
CEditBoxParams* CPageLayoutItem::GetEditBoxParams() const {
    return ParamsIf<CEditBoxParams>(ItemKind::EditBox);
}
CDropList* CPageLayoutItem::GetDropList() const {
    return ControlIf<CDropList>(ItemKind::DropList);
}
CDropListParams* CPageLayoutItem::GetDropListParams() const {
    return ParamsIf<CDropListParams>(ItemKind::DropList);
}
CListControl* CPageLayoutItem::GetListControl() const {
    return ControlIf<CListControl>(ItemKind::List);
}
CListControlParams* CPageLayoutItem::GetListControlParams() const {
    return ParamsIf<CListControlParams>(ItemKind::List);
}
CPushButton* CPageLayoutItem::GetPushButton() const {
    return ControlIf<CPushButton>(ItemKind::PushButton);
}
CPushButtonParams* CPageLayoutItem::GetPushButtonParams() const {
    return ParamsIf<CPushButtonParams>(ItemKind::PushButton);
}
CProgressAdjustBar* CPageLayoutItem::GetAdjustBar() const {
    return ControlIf<CProgressAdjustBar>(ItemKind::AdjustBar);
}
CProgressAdjustBarParams* CPageLayoutItem::GetAdjustBarParams() const {
    return ParamsIf<CProgressAdjustBarParams>(ItemKind::AdjustBar);
}
CRadioButtons* CPageLayoutItem::GetRadioButtons() const {
    return ControlIf<CRadioButtons>(ItemKind::RadioButtons);
}
CRadioButtonsParams* CPageLayoutItem::GetRadioButtonsParams() const {
    return ParamsIf<CRadioButtonsParams>(ItemKind::RadioButtons);
}
CStaticTextControl* CPageLayoutItem::GetStaticText() const {
    return ControlIf<CStaticTextControl>(ItemKind::StaticText);
}
CStaticTextControlParams* CPageLayoutItem::GetStaticTextParams() const {
    return ParamsIf<CStaticTextControlParams>(ItemKind::StaticText);
}
COnScreenKeyboard* CPageLayoutItem::GetOnScreenKeyboard() const {
    return ControlIf<COnScreenKeyboard>(ItemKind::Keyboard);
}
COnScreenKeyboardParams* CPageLayoutItem::GetOnScreenKeyboardParams() const {
    return ParamsIf<COnScreenKeyboardParams>(ItemKind::Keyboard);
}
CBitmapControl* CPageLayoutItem::GetBitmapControl() const {
    return ControlIf<CBitmapControl>(ItemKind::Bitmap);
}
CBitmapControlParams* CPageLayoutItem::GetBitmapControlParams() const {
    return ParamsIf<CBitmapControlParams>(ItemKind::Bitmap);
}
CScrollBarControl* CPageLayoutItem::GetScrollBar() const {
    return ControlIf<CScrollBarControl>(ItemKind::ScrollBar);
}
CScrollBarControlParams* CPageLayoutItem::GetScrollBarParams() const {
    return ParamsIf<CScrollBarControlParams>(ItemKind::ScrollBar);
}
CControlFrame* CPageLayoutItem::GetControlFrame() const {
    return ControlIf<CControlFrame>(ItemKind::Frame);
}

// --- Text ------------------------------------------------------------------------------------------------------------

CTextDrawParams* CPageLayoutItem::GetStaticTextBuffer() const {
    return kind_ == ItemKind::StaticText ? &GetStaticTextParams()->textBuffer : nullptr;
}

CStringAbbr CPageLayoutItem::GetText() const {
    if (kind_ == ItemKind::StaticText) return GetStaticTextBuffer()->text;
    CStringAbbr text = GetParams()->text;
    if (kind_ == ItemKind::EditBox && IsCreated()) *text.SinglePtr() = GetEditBox()->GetText();
    return text;
}

void CPageLayoutItem::SetText(const CStringAbbr& text) {
    if (kind_ == ItemKind::EditBox && IsCreated()) return GetEditBox()->SetText(text.Get(0));
    (kind_ == ItemKind::StaticText ? GetStaticTextBuffer()->text : GetParams()->text) = text;
}

void CPageLayoutItem::SetText(const std::string& text) {
    CStringAbbr oneLength;
    oneLength = text;
    SetText(oneLength);
}

void CPageLayoutItem::SetTypeFace(const CTypeFace* typeFace) {
    if (IsCreated()) return SendToControl({GM_SETTYPEFACE, 0, typeFace});
    GetParams()->typeFace = typeFace;
    if (CTextDrawParams* const text = GetStaticTextBuffer()) text->typeFace = typeFace;
}

// --- Place -----------------------------------------------------------------------------------------------------------

Rect CPageLayoutItem::GetRect() const {
    return content_->GetRecord().rect;
}

void CPageLayoutItem::SetRect(const Rect& rect) {
    if (rect == GetRect()) return;
    content_->GetRecord().rect = rect;
    if (kind_ == ItemKind::Frame) SendRect();
}

void CPageLayoutItem::SetFramedRect(const Rect& rect, Element element) {
    CUiControlParams& record = content_->GetRecord();
    record.rect = rect;
    if (element == Element::Default) return;
    if (const CSkinBase* const skin = record.manager ? record.manager->GetSkin() : nullptr) {
        record.rect = rect.Grown(skin->GetFrame(element, rect.GetSize()).secondInsets);
    }
    record.elementId = element;
    SendToControl({GM_SETELEMENT, static_cast<intptr_t>(element)});
}

void CPageLayoutItem::ApplyRect(bool present) {
    const Watched self(this);
    SendRect();
    if (self) SendTextSize();
    if (self) Redraw(present);
}

void CPageLayoutItem::SendRect() {
    const Rect rect = GetRect();
    SendToControl({GM_SETRECT, 0, &rect});
}

void CPageLayoutItem::SendTextSize() {
    SendToControl({GM_SETTEXTSIZE, GetParams()->textSize});
}

void CPageLayoutItem::Redraw(bool present) {
    const Rect rect = GetRect();
    SendToControl({GM_REDRAW, present, &rect});
}

}  // namespace nfgui
