#pragma once

#include <memory>
#include <optional>
#include <string>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/controls/edit/EditBoxParams.h"
#include "platform/threads/Clock.h"

namespace nfgui {

class CEditBoxInternal;
class CEditFace;
class CEditPointer;

// A box to type text into, with CR LF between lines. While it has the focus, the window's owner gets no keys; it
// sees them as the `keyCallback`. Notifications:
//   CN_EDITKEY      Tab, Return or Escape, as value; they are never inserted
//   CN_TEXTCHANGED  `changeDelayMs` after the last edit, or at once when the focus goes
//   CN_CARETMOVED   that long after the last move of the caret or the selection
//   CN_FIRSTLINE    value: the first visible line
//   CN_SELECTED     one of `extraMenuEntries`; second value: its value; data: the CDropListItem
//   CN_MOUSE        to `mouseCallback` alone; value: the window code; second value: the packed position
class CEditBox : public CUiControlBase {
public:
    struct Selection {
        int start = 0;
        int end = 0;
        bool operator==(const Selection&) const = default;
    };

    CEditBox();
    ~CEditBox() override;

    void Create(const CEditBoxParams& params);
    void Destroy() override;  // the text can still be read
    void Close() { Destroy(); }
    CEditBoxParams& GetControlParams() { return params_; }
    const CEditBoxParams& GetControlParams() const { return params_; }
    bool Redraw() override;

    std::string GetText() const;
    void SetText(const std::string& text) override;  // shows it; the caret goes to its start
    Selection GetSelection() const;
    void FocusAndSelectAll();
    void MoveCaretToTextEnd();  // and takes the focus
    void CopyAll();

    int GetFirstVisibleLine() const;
    int GetLineCount() const;
    int GetVisibleLineCount() const;
    void ScrollToLine(int line);
    void HandleKeyScroll(int key);  // Up, Down, Page Up, Page Down, Home and End scroll the lines

    // For on-screen keyboards: what the keys do, without a word to `keyCallback`.
    void MoveCaretLeft() { SimulateKey(kKeyLeft); }
    void MoveCaretRight() { SimulateKey(kKeyRight); }
    void MoveCaretUp() { SimulateKey(kKeyUp); }
    void MoveCaretDown() { SimulateKey(kKeyDown); }
    void MoveCaretHome() { SimulateKey(kKeyHome); }
    void MoveCaretToEnd() { SimulateKey(kKeyEnd); }  // of its line
    void Backspace() { TypeText("\b"); }
    void TypeLineFeed() { TypeText("\n"); }
    void TypeText(const std::string& text);

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    friend class CEditPointer;

    bool CanEdit() const;
    void Arrange();
    void Render();
    void ShowChanges();
    void SimulateKey(int key);
    void ScrollBy(int lines);
    void OnKey(const WindowMessage& message);
    void OnFocus(bool hasFocus);
    bool IsWindowActive();
    void OnBlinkTimer();
    void RestartCaretBlink();
    void StartDelay(std::optional<platform::TickMs>& since);
    void OnChangeTimer();
    void CheckTextChanged();

    CEditBoxParams params_;
    Watched<CWindowMessageCallback> keyCallback_;
    Watched<CWindowMessageCallback> mouseCallback_;
    const std::unique_ptr<CEditBoxInternal> inner_;
    const std::unique_ptr<CEditFace> face_;
    const std::unique_ptr<CEditPointer> pointer_;

    bool isBackgroundStale_ = true;
    bool isCaretOn_ = true;
    bool wasWindowActive_ = false;
    bool isWindowLeft_ = false;  // the box has the focus, but the user has gone to another window

    // What was last shown or reported, and since when a report is due.
    uint64_t shownRevision_ = 0;
    Selection shownSelection_;
    int reportedFirstLine_ = 0;
    std::optional<std::string> reportedText_;
    std::optional<platform::TickMs> editTick_;
    std::optional<platform::TickMs> moveTick_;
};

}  // namespace nfgui
