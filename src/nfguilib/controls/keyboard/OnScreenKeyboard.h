#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "nfcommonlib/timers/GuiTimer.h"
#include "nfguilib/controls/keyboard/OskBoard.h"
#include "nfguilib/controls/list/ListControl.h"

namespace nfgui {

class COskPreview;

// A touch keyboard that types into an edit box. Its keys are the entries of a list control, to which it passes all
// window codes. It sends CN_CLICKED with kOskDone or kOskAbort, and may be deleted in that.
//
// Hand it the notifications of its edit box: it then follows the caret with its capitals, and takes Return as Done.
class COnScreenKeyboard : public CWindowMessageCallback, private CListControlCustomLayout, private CGuiTimer_Handler {
public:
    COnScreenKeyboard();
    ~COnScreenKeyboard() override;

    void Create(const COnScreenKeyboardParams& params);
    void Destroy();
    COnScreenKeyboardParams& GetControlParams() { return params_; }  // call RebuildKeys after a change
    CListControl& GetList() { return *list_; }                       // its window

    void RebuildKeys();  // draws nothing
    void RefreshAutoShift();

    // For a knob: the focus goes round the keys.
    void MoveFocus(int step);
    void PressFocusedKey();

    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

private:
    struct HeldKey {
        OskKey key;
        platform::TickMs downTick;
        bool hasRepeated = false;
    };
    struct TypedKey {
        int index;
        platform::TickMs upTick;
        OskState stateBefore;
    };

    bool Layout(CListControl& list, const Rect& area, bool ensureVisible) override;
    void OnGuiTimer(CGuiTimer* timer) override;

    void LoadSettings();
    void SaveSetting(const char* key, int value) const;
    bool IsCompact() const;
    const CTypeFace* ChooseTypeFace() const;
    void ShowState();
    std::optional<OskKey> GetKey(int index) const;

    void OnKeyDown(int index);
    void OnKeyUp(int index);
    void LetGo();
    void UndoBounce(int index);
    void PressKey(const OskKey& key);
    void SwitchBoard(OskKeyKind kind);
    void Edit(const OskKey& key);
    bool TryFitalyCode();
    void UpdateAutoShift();
    void NotifyOwner(int result);

    COnScreenKeyboardParams params_;
    Watched<CWindowMessageCallback> owner_;
    OskState state_;
    OskState builtState_;
    bool isFitalyUnlocked_ = false;
    std::vector<OskRow> rows_;
    std::vector<const OskKey*> keys_;  // in the rows, by the index of their entry
    std::optional<HeldKey> held_;
    std::optional<TypedKey> lastTyped_;

    const std::unique_ptr<CListControl> list_;
    const std::unique_ptr<COskPreview> preview_;
    CGuiTimer heldTimer_;
};

}  // namespace nfgui
