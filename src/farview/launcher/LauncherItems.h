#pragma once

#include "nfguilib/frames/PageLayout.h"

namespace nfgui {
class CSkinBase;
}

namespace farview {

// The launcher's controls; these are the tags of their items.
enum class Item {
    // The header band, which stands in for the title bar.
    Product,
    Version,
    MenuFrame,
    Menu,
    // The main page.
    List,
    Keyboard,
    Comment,
    Host,
    Password,
    ConnectionMode,
    AudioMode,
    Connect,
    Clear,
    Add,
    Update,
    Delete,
    MoveUp,
    MoveDown,
    ControlMode,
    // The page that is shown while connecting.
    Status,
    Cancel,
    Count
};

// Adds them all, in that order, for the layout to place and create.
void AddLauncherItems(nfgui::CPageLayout& page, const nfgui::CSkinBase& skin, const std::string& programName);

inline nfgui::CPageLayoutItem& ItemOf(const nfgui::CPageLayout& page, Item item) {
    return *page.GetItemByIndex(static_cast<int>(item));
}

}  // namespace farview
