#pragma once

#include <memory>
#include <string>

#include "nfguilib/controls/UiControlBase.h"

namespace nfgui {

class CBitmapControl;
class CControlFrame;
class CDropList;
class CEditBox;
class CListControl;
class COnScreenKeyboard;
class CProgressAdjustBar;
class CPushButton;
class CRadioButtons;
class CScrollBarControl;
class CStaticTextControl;
struct CBitmapControlParams;
struct CDropListParams;
struct CEditBoxParams;
struct CListControlParams;
struct COnScreenKeyboardParams;
struct CProgressAdjustBarParams;
struct CPushButtonParams;
struct CRadioButtonsParams;
struct CScrollBarControlParams;
struct CStaticTextControlParams;

enum class ItemKind : int {
    EditBox = 0,
    DropList = 1,
    List = 2,
    PushButton = 3,
    AdjustBar = 4,
    RadioButtons = 5,  // idle
    StaticText = 6,
    Keyboard = 7,
    Bitmap = 8,
    Frame = 9,
    ScrollBar = 10,
};

// A named control of a page layout, with its creation record. The same calls serve before the control is created, when
// they change the record, and afterwards, when they reach the control.
class CPageLayoutItem : public CWatchable {
public:
    CPageLayoutItem(ItemKind kind, const CUiControlParams& itemTemplate);
    ~CPageLayoutItem();

    void CreateControl();
    // It can be created again, from the record: what was changed on the control (text, typeface, parameters) is lost.
    void DestroyControl();
    bool IsCreated() const { return GetControl()->IsCreated(); }
    ItemKind GetKind() const { return kind_; }

    CUiControlBase* GetControl() const;   // of a keyboard, the list that shows its keys
    CUiControlParams* GetParams() const;  // once it is created, the control's own copy

    // Null for an item of another kind.
    CEditBox* GetEditBox() const;
    CEditBoxParams* GetEditBoxParams() const;
    CDropList* GetDropList() const;
    CDropListParams* GetDropListParams() const;
    CListControl* GetListControl() const;
    CListControlParams* GetListControlParams() const;
    CPushButton* GetPushButton() const;
    CPushButtonParams* GetPushButtonParams() const;
    CProgressAdjustBar* GetAdjustBar() const;
    CProgressAdjustBarParams* GetAdjustBarParams() const;
    CRadioButtons* GetRadioButtons() const;
    CRadioButtonsParams* GetRadioButtonsParams() const;
    CStaticTextControl* GetStaticText() const;
    CStaticTextControlParams* GetStaticTextParams() const;
    CTextDrawParams* GetStaticTextBuffer() const;
    COnScreenKeyboard* GetOnScreenKeyboard() const;
    COnScreenKeyboardParams* GetOnScreenKeyboardParams() const;
    CBitmapControl* GetBitmapControl() const;
    CBitmapControlParams* GetBitmapControlParams() const;
    CControlFrame* GetControlFrame() const;
    CScrollBarControl* GetScrollBar() const;
    CScrollBarControlParams* GetScrollBarParams() const;

    // Of an edit box, what the user has typed. Setting redraws nothing.
    CStringAbbr GetText() const;
    std::string GetTextString() const { return GetText().Get(0); }
    void SetText(const CStringAbbr& text);
    void SetText(const std::string& text);
    void SetTypeFace(const CTypeFace* typeFace);

    // Only a frame moves at once, so that the items inside it can be placed; the others wait for ApplyRect.
    void SetRect(const Rect& rect);
    // So that the face of that element, not its outline, fills the rectangle. The control takes on the element.
    void SetFramedRect(const Rect& rect, Element element);
    Rect GetRect() const;

    void ApplyRect(bool present);  // the three below
    void SendRect();
    void SendTextSize();
    void Redraw(bool present);

    std::string name;
    int tag = 0;                            // the owner's
    CPageLayoutItem* parentItem = nullptr;  // its control, which is created first, becomes the parent of this one's

private:
    class CContent;
    template <class Control, class Params>
    class CContentOf;

    static std::unique_ptr<CContent> MakeContent(ItemKind kind);
    template <class Control>
    Control* ControlIf(ItemKind kind) const;
    template <class Params>
    Params* ParamsIf(ItemKind kind) const;
    void SendToControl(const WindowMessage& message);

    const ItemKind kind_;
    const std::unique_ptr<CContent> content_;
};

}  // namespace nfgui
