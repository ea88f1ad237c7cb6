#pragma once

#include "nfguilib/dialogs/DialogWindow.h"
#include "nfguilib/dialogs/GlMessageBoxParams.h"
#include "nfguilib/dialogs/MessageBoxLayout.h"
#include "nfguilib/dialogs/ScrolledText.h"

namespace nfgui {

// Both return the id of the button that ended the box. All windows are served meanwhile, so the caller's own may be
// gone afterwards: watch it.
//
//     if (GlMessageBox("Delete the preset?", "Presets", kBoxYesNo, &window) == kResultYes) ...
int GlMessageBox(const std::string& text, const char* caption, unsigned flags, CPhysicalWindow* owner = nullptr);
int RunGlMessageBox(CGlMessageBoxParams& request);

// For a program that fills a front panel: no box can be moved or sized.
void SetMessageBoxesFixed(bool fixed);

// A text, perhaps a picture and an edit box, and a row of buttons. Long lines are wrapped, and a text that is too high
// for the screen scrolls.
class CGlMessageBox : public CDialogWindow {
public:
    ~CGlMessageBox() override { Destroy(); }

    // With a notify target it returns 0 at once, and the target may delete the box when it has heard the result.
    int DoModal(CGlMessageBoxParams& request);
    void EndWithButton(int index);  // any other number: kResultClosed
    const std::string& GetEditText() const { return editText_; }

    bool OnWindowMessage(const WindowMessage& message) override;

protected:
    void PreCreate(CMainWindowParams& params) override;
    void Layout(const Rect& area, bool first) override;
    bool OnItemNotify(const CPageLayoutItemNotify& from) override;
    void OnEscape() override { End(request_.escapeResult); }

private:
    CMainWindowParams MakeWindowParams() const;
    bool IsCompactLayout() const;
    Size GetRoom(const CMainWindowParams& params) const;  // for the window
    void BreakText(int width);
    void ShrinkText(const Size& room);
    void AddItems();
    void AddText();
    void PlaceText(const Rect& rect);
    void DrawPanel(const Rect& panel);
    CPageLayoutItem* FindButton(int index) const;

    void StartTimers();
    void OnTimer(int timerId);
    void TakeFocus();
    void UpdateCountdown();
    void ParkCursor();
    void End(int result);

    CGlMessageBoxParams request_;
    Watched<CWindowMessageCallback> notifyTarget_;
    CTextDrawParams text_;
    CScrolledText scrolledText_;
    bool isScrolled_ = false;
    CBitmapDC picture_;
    MessageBoxLayout layout_;
    platform::TickMs deadlineTick_ = 0;
    bool isFocusArmed_ = false;
    std::optional<int> result_;
    std::string editText_;
};

}  // namespace nfgui
