#pragma once

#include <functional>
#include <string>

#include "nfguilib/frames/MainWindowGL.h"

class CNfParameter;

namespace nfgui {

class CEditBox;
class COnScreenKeyboard;

struct CNfMenuOskWindowParams {
    CMainWindowGL* menuWindow = nullptr;  // it is covered up to its title bar
    const CTypeFace* labelTypeFace = nullptr;
    const CTypeFace* editTypeFace = nullptr;
    const CTypeFace* keyboardTypeFace = nullptr;
    std::string label;
    std::string text;
    int maxLength = 0;
    const CNfParameter* context = nullptr;  // chooses the keys, and whether the text is hidden

    std::function<void(const std::string& text)> onAccepted;  // without the spaces around it
    std::function<void()> onFinished;  // after "Ok" or "Abort", from the loop; it may destroy the window
};

// A label, an edit box and a keyboard for the knob.
class CNfMenuOskWindow : public CMainWindowGL {
public:
    struct Areas {
        Rect panel;
        Rect label;
        Rect edit;
        Rect keyboard;
    };

    bool Create(const CNfMenuOskWindowParams& params);
    void CoverMenu();  // anew, since the menu window may have another size

    // While it is created.
    CEditBox& GetEditBox() const;
    COnScreenKeyboard& GetKeyboard() const;
    Areas GetAreas() const;

    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override { return OnInboundMessage(notify); }

private:
    Areas ArrangeSideBySide(const Rect& client) const;
    Areas ArrangeStacked(const Rect& client) const;
    void AddControls();
    bool IsKnobKey(const WindowMessage& message);
    void Finish();

    void PaintBackground() override;
    void Layout(const Rect& area, bool first) override;
    bool OnItemNotify(const CPageLayoutItemNotify& from) override;

    CNfMenuOskWindowParams entry_;
    bool wasKeyTaken_ = false;  // the character that follows it is then dropped too
    bool isFinished_ = false;
};

}  // namespace nfgui
