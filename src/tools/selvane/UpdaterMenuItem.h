#pragma once

#include <string>
#include <vector>

namespace selvane {

// One section "Item0" to "Item19" of the menu's file; packaging/appliance/Selvane.ini explains the keys.
struct CUpdaterMenuItem {
    std::string text;
    std::string textEwf;  // in its place while a restart is pending
    std::string verify, verifyTitle;
    int code = 0;
    bool saveState = false;
    bool noReturn = false;  // not available while a restart is pending
    bool done = false;
    int itemNumber = 0;

    void SaveAsDone(const std::string& statePath) const;
};

// Never empty: a file without entries gives "Exit". The state's path may be empty.
std::vector<CUpdaterMenuItem> ReadMenuItems(const std::string& menuPath, const std::string& statePath);

std::string WithLineBreaks(std::string text);  // for each "\n" that is written out

}  // namespace selvane
