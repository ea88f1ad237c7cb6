#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguipages/base/VoDivPageHost.h"

namespace nfgui {

class CPopupMenu;
class CPushButton;
struct CVoDivPageSettings;

// The path bar of tree navigation: a button for each step from "Home" to the open page, and two that go back and
// forward through the pages that were visited. Holding one of those two opens the history as a list.
class CVoDivMenuCrumbs : public CWindowMessageCallback {
public:
    // A page is named by its key, which stays when another adjustment level changes its place in the list.
    struct Visit {
        int instance = -1;
        int core = -1;
        std::string pageKey;
        CStringAbbr title;

        bool IsSamePage(const Visit& other) const;
    };

    CVoDivMenuCrumbs();
    ~CVoDivMenuCrumbs() override;

    void Init(CVoDivPageHost& host, const CVoDivPageSettings& settings);
    void Place(const Rect& rect, bool present);  // after every change of the page; notes the visit and shows the bar
    void DisableAll();                           // hides the buttons until the next Place

    void Navigate(Crumb crumb);
    void GoToHistory(int position);
    const std::vector<Visit>& GetHistory() const { return history_; }
    int GetHistoryPosition() const { return position_; }
    CPushButton* GetButton(Crumb crumb) const { return buttons_[static_cast<size_t>(crumb)].get(); }

    bool OnControlNotify(CControlNotify& notify) override;

    // --- Idle: no program switches these on ---
    void DestroyButtons();

private:
    static constexpr size_t kButtonCount = 7;
    struct Path;

    Path GetPath() const;
    void RefreshHistory();
    void NoteVisit(const Path& path);
    int GetBackPosition(const Path& path) const;  // in the history; -1: there is nothing to go back to
    bool CanUse(Crumb crumb, const Path& path) const;
    void PlaceButton(Crumb crumb, const Rect& cell, const Path& path);
    void ShowHistoryList();

    CVoDivPageHost* host_ = nullptr;
    const CVoDivPageSettings* settings_ = nullptr;
    std::array<std::unique_ptr<CPushButton>, kButtonCount> buttons_;
    std::unique_ptr<CPopupMenu> historyMenu_;
    std::vector<Visit> history_;
    int position_ = -1;
};

}  // namespace nfgui
