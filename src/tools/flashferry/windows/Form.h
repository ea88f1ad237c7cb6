#pragma once

#include <set>
#include <span>
#include <string>

#include "nfguilib/dialogs/DialogWindow.h"

namespace flashferry {

// A window of fixed size whose items stand in rows. Items go by their names; those that are hidden give their room to
// the others of the row, and a row without any takes no room.
class CForm : public nfgui::CDialogWindow {
public:
    enum class Kind { Text, Paragraph, Edit, Log, ScrollBar, Choice, Button, Check, Bar, Space };
    struct Item {
        int row;
        Kind kind;
        const char* name;
        const char* text = "";  // of an edit box the label, of a choice the prompt
        int share = 1;          // of the row's width
        int lines = 1;          // rows of usual height that it takes
    };

protected:
    explicit CForm(std::span<const Item> items) : items_(items) {}

    // A tool window does not keep the mouse from its owner.
    bool Open(const std::string& title, int width, nfgui::CPhysicalWindow* owner, bool isTool = false);

    void SetHidden(const char* name, bool isHidden);  // shows with Open or Rearrange

    // These do nothing once the window is closed.
    void SetText(const char* name, const std::string& text);
    void SetEnabled(const char* name, bool isEnabled);
    void Rearrange();  // and gives the window the height that its rows need
    nfgui::CPageLayoutItem& Get(const char* name);

private:
    void AddItems();
    bool IsShown(const Item& item) const { return !hidden_.contains(item.name); }
    int GetRowPitch(int row) const;  // its height and the gap below it
    int GetNeededHeight() const;
    void Layout(const nfgui::Rect& area, bool first) override;

    const std::span<const Item> items_;
    std::set<std::string> hidden_;
};

}  // namespace flashferry
