#pragma once

#include <vector>

#include "nfguilib/skins/SkinRecords.h"

namespace nfgui {

// The geometry of a message box, from the skin's metrics and what the box holds.
struct MessageBoxLayout {
    struct Places {
        Rect panel;  // empty in the compact form
        Rect text;
        Rect picture;
        Rect edit;
        std::vector<Rect> buttons;
    };

    int GetWidthBesideText() const;
    Size GetWindowSize(int frameAndTitleHeight) const;
    Places Arrange(const Rect& client) const;
    Places ArrangeCompact(const Rect& client) const;  // for a display a few lines high

    CMessageBoxMetrics metrics;
    int buttonCount = 1;
    bool hasPicture = false;
    int editHeight = 0;  // 0: no edit box

private:
    int GetPictureSize() const;
};

}  // namespace nfgui
