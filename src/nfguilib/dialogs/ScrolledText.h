#pragma once

#include <string>

#include "nfguilib/frames/PageLayout.h"

namespace nfgui {

// A text that is only read, with the scroll bar beside it. They are two items of a window, which passes on what these
// report.
class CScrolledText {
public:
    static constexpr int kBarWidth = 20;  // where no finger uses it, before scaling

    struct Setup {
        std::string name;  // of the item with the text
        std::string text;
        const CTypeFace* typeFace = nullptr;
        int margin = 0;  // left and right of the text
        int barWidth = 0;
        bool swipes = false;  // dragging scrolls instead of selecting
    };

    void AddTo(CPageLayout& page, const Setup& setup);
    void Place(const Rect& rect);  // before the page places its items
    void ShowPosition();           // after that, and when the text was changed
    bool OnItemNotify(const CPageLayoutItemNotify& from);

    CEditBox& GetEdit() const { return *edit_->GetEditBox(); }  // while the page has its items

private:
    CPageLayoutItem* edit_ = nullptr;
    CPageLayoutItem* bar_ = nullptr;
    int barWidth_ = 0;
};

}  // namespace nfgui
