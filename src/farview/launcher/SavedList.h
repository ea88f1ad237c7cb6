#pragma once

#include <functional>
#include <optional>

#include "farview/launcher/ConnectionItem.h"
#include "farview/launcher/LauncherItems.h"
#include "nfcommonlib/timers/GuiTimer.h"

namespace farview {

// The saved connections as the launcher's list shows and edits them.
class CSavedList : private CGuiTimer_Handler {
public:
    // `onChange` hears of every edit.
    CSavedList(nfgui::CPageLayout& page, ConnectionList& items, std::function<void()> onChange);

    std::optional<CConnectionItem> GetSelected() const;
    // Shows the entries anew, with the first that is like this one selected.
    void ShowAndSelect(const CConnectionItem& like);

    void AddItem(const CConnectionItem& item);  // at the top
    void UpdateSelected(const CConnectionItem& item);
    void Delete(const CConnectionItem& item);
    void SetProduct(const CConnectionItem& item, const CStringAbbr& product);

    // The selected entry moves by one place at once, and on, faster and faster, until it is stopped.
    void StartMoving(int step);
    void StopMoving() { repeatTimer_.Stop(); }

private:
    nfgui::CListControl& GetList() const { return *ItemOf(page_, Item::List).GetListControl(); }
    int Find(const CConnectionItem& like) const;  // -1: none; the selected one before its equals
    bool IsEntry(int index) const { return index >= 0 && index < std::ssize(items_); }
    void Show(int selected);
    void ShowEdit(int selected);
    void MoveSelected();
    void OnGuiTimer(CGuiTimer* timer) override;

    nfgui::CPageLayout& page_;
    ConnectionList& items_;
    const std::function<void()> onChange_;
    CGuiTimer repeatTimer_;
    int step_ = 0;
    int repeats_ = 0;
};

}  // namespace farview
