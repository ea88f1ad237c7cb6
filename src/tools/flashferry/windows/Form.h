#pragma once

#include <initializer_list>
#include <span>
#include <string>

#include "nfguilib/dialogs/DialogWindow.h"

namespace flashferry {

// A window of fixed size whose items stand in rows. Items go by their names; those that are hidden give their room to
// the others of the row.
class CForm : public nfgui::CDialogWindow {
public:
    enum class Kind { Text, Paragraph, Edit, Log, Choice, Button, Check, Bar, Space };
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

    // These do nothing once the window is closed.
    void SetText(const char* name, const std::string& text);
    void SetHidden(const char* name, bool isHidden);  // shows with the next Redraw
    void SetEnabled(const char* name, bool isEnabled);
    nfgui::CPageLayoutItem& Get(const char* name);

private:
    void AddItems();
    int GetRowHeight(int row) const;
    void Layout(const nfgui::Rect& area, bool first) override;

    const std::span<const Item> items_;
};

}  // namespace flashferry
