#pragma once

#include <vector>

#include "desktop/DesktopWindow.h"
#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// A picture in the sizes in which the desktop shows a window's icon.
class CCustomIcon {
public:
    void Build(const CBitmapDC& picture);  // straight alpha
    void Release() { icons_.clear(); }
    const std::vector<platform::Image>& GetIcons() const { return icons_; }

private:
    std::vector<platform::Image> icons_;
};

}  // namespace nfgui
