#pragma once

#include "nfguilib/dialogs/TextPopup.h"

namespace nfgui {

class CWindowContext;

// The main window's one window for help and other long texts.
class CTextWindow {
public:
    explicit CTextWindow(CWindowContext& context) : context_(context) {}

    void Show(const CStringAbbr& title, const std::string& text);
    void SavePlacement() { popup_.GetPhysicalWindow().SaveWindowState(); }

private:
    CWindowContext& context_;
    CTextPopup popup_;
};

}  // namespace nfgui
