#pragma once

#include "nfguilib/dialogs/DialogWindow.h"
#include "nfguilib/dialogs/ScrolledText.h"

namespace nfgui {

struct CTextPopupParams {
    CTextPopupParams() { title = "TextPopup"; }

    CStringAbbr title;
    std::string text;
    CPhysicalWindow* parentWindow = nullptr;  // it opens centred on that, and goes with it
    const CSkinBase* skin = nullptr;          // null: the parent's
    Rect rect = {100, 100, 400, 500};
    Cursor cursor;
    bool resizable = true;

    bool touchMode = false;  // no title bar, but a band of large buttons at the bottom
    bool showCopyButton = true;
    float buttonScale = 1;  // of their width

    CVirtualPreset_SectionContainer* stateStore = nullptr;  // where it remembers its place
    std::string stateSection = "TextPopup";
    std::string stateKey = "WindowState";
};

// A window for a longer text that is only read, such as a help text. It blocks nothing, and can be opened many times.
class CTextPopup : public CDialogWindow {
public:
    ~CTextPopup() override { Destroy(); }

    void Open(const CTextPopupParams& params);  // one that is open shows the new text and comes to the front
    bool IsOpen() const { return IsCreated(); }

protected:
    void Layout(const Rect& area, bool first) override;
    bool OnItemNotify(const CPageLayoutItemNotify& from) override;

private:
    void AddItems();
    void AddTouchItems();
    void PlaceTouchBand(const Rect& band);

    CTextPopupParams popup_;
    CScrolledText text_;
};

}  // namespace nfgui
