#pragma once

#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/ToolTipParams.h"

namespace nfgui {

// A short text in a small window of its own, which never takes the focus and closes by itself.
class CToolTip : private CWindowMessageCallback {
public:
    ~CToolTip() override { Hide(); }

    void Show(const CToolTipParams& request);                     // or changes the one that is shown
    void Change(const std::string& from, const std::string& to);  // the text alone, if it is this one
    void Hide() { window_.Destroy(); }
    bool IsShown() const { return window_.IsShownAndRootShown(); }

    static OffMonitorEdges TestFit(const CToolTipParams& request);

    // --- Idle: no program switches these on ---
    void HideLater();

private:
    bool OnWindowMessage(const WindowMessage& message) override;
    void Open(const Rect& box);
    void Renew(const Rect& box);
    void Paint();
    void CloseIfDismissed();

    CPhysicalWindow window_;
    CToolTipParams current_;
    CTextDrawParams text_;
    Point cursorAtOpening_;
    unsigned releasedButtons_ = 0;  // one that was down at the opening does not count until it has been up
};

}  // namespace nfgui
