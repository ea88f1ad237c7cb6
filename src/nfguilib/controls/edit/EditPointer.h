#pragma once

#include <memory>

#include "nfguilib/controls/scrolling/SwipeScroll.h"
#include "nfguilib/messages/WindowMessage.h"

namespace nfgui {

class CEditBox;
class CPopupMenu;

// What mouse and finger do to an edit box: placing the caret, selecting, swiping, and the context menu.
class CEditPointer : private CWindowMessageCallback, private CSwipeScroll_Callback {
public:
    explicit CEditPointer(CEditBox& box);
    ~CEditPointer() override;

    void OnMessage(const WindowMessage& message);
    void StopSwipe() { swipe_.Stop(); }
    void Close();

private:
    int GetSwipePos() override;
    void SetSwipePos(int position) override;
    bool IsSwipeHeld() override;
    bool OnControlNotify(CControlNotify& notify) override;

    bool OfferToCallback(const WindowMessage& message);
    void OnPress(Point point, bool isDoubleClick);
    void OnMove(Point point);
    void OnRelease(Point point);
    void PlaceCaret(Point point, bool extendsSelection);
    bool IsBeyondText(Point point) const;
    void ShowContextMenu();

    CEditBox& box_;
    CSwipeScroll swipe_;
    Point dragPoint_;
    std::unique_ptr<CPopupMenu> menu_;
    int ownEntryCount_ = 0;  // the owner's follow them
};

}  // namespace nfgui
