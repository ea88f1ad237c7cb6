#include "selvane/MenuLayout.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"

namespace selvane {

using platform::Insets;
using platform::Rect;

MenuLayout ArrangeMenu(platform::Size window, int titleBarHeight, int itemCount, bool isTight) {
    constexpr int kTightGap = 2;
    constexpr int kRowsThatFill = 5;
    const int margin = std::min(window.width * 20, window.height * 30) / 1000;
    const int innerMargin = std::min(window.width * 30, window.height * 45) / 1000;

    MenuLayout layout;
    layout.panel = Rect::Of(window).Shrunk({.top = titleBarHeight}).Shrunk(Insets::All(margin));
    Rect area = Rect::Of(layout.panel.GetSize()).Shrunk(Insets::All(innerMargin));
    if (area.height / itemCount * kRowsThatFill > area.height) {
        const int spare = (area.height - area.height * itemCount / kRowsThatFill) / 2;
        area = area.Shrunk({.top = spare, .bottom = spare});
    }

    const float cellAspect =
        std::max(3.0f, 1.5f * static_cast<float>(window.width) / static_cast<float>(window.height));
    nfgui::CLayout_SpaceEvenly_Grid grid;
    grid.Init(area, itemCount, isTight ? kTightGap : innerMargin, cellAspect);
    for (int i = 0; i < itemCount; ++i) layout.buttons.push_back(grid.GetCell(i));
    return layout;
}

}  // namespace selvane
