#pragma once

#include <array>
#include <vector>

#include "farview/launcher/LauncherItems.h"
#include "nfguilib/controls/list/ListControlParams.h"

namespace farview {

// Where the launcher's controls stand.
class CLauncherLayout {
public:
    enum class Page { List, Keyboard, Status };
    struct Window {
        nfgui::Size size;
        int titleBarHeight = 0;  // 0: it has the header band instead
        bool hasSizingBorder = true;
        bool isTouch = false;
        Page page = Page::List;
    };

    explicit CLauncherLayout(const Window& window);

    nfgui::Rect GetRect(Item item) const { return rects_[static_cast<size_t>(item)]; }  // empty: not shown
    nfgui::Rect GetStrip() const { return strip_; }                                     // the panel under the controls
    std::vector<nfgui::CListControlColumn> GetListColumns() const;

private:
    void Place(Item item, const nfgui::Rect& rect) { rects_[static_cast<size_t>(item)] = rect; }
    void PlaceHeader(const nfgui::Rect& band);
    void PlaceStatusPage(const nfgui::Rect& area);
    void PlaceMainPage(const nfgui::Rect& area, const Window& window);
    void PlaceControls(const nfgui::Rect& area);

    std::array<nfgui::Rect, static_cast<size_t>(Item::Count)> rects_{};
    nfgui::Rect strip_;
};

}  // namespace farview
