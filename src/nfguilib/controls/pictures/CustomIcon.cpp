#include "nfguilib/controls/pictures/CustomIcon.h"

namespace nfgui {

void CCustomIcon::Build(const CBitmapDC& picture) {
    Release();
    for (const int side : {CDPI::Scaled(16), CDPI::Scaled(32)}) {
        CBitmapDC icon({side, side});
        if (icon.StretchFrom(picture, {}, {}))
            icons_.push_back({icon.GetSize(), {icon.GetBits().begin(), icon.GetBits().end()}});
    }
}

}  // namespace nfgui
