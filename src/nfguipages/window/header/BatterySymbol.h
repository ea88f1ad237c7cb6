#pragma once

#include <vector>

#include "nfguilib/frames/PageLayoutItem.h"

namespace nfgui {

// The charge of this computer's battery, as a picture in the header.
class CBatterySymbol {
public:
    explicit CBatterySymbol(CPageLayoutItem& item);  // a bitmap item, not yet created

    int GetWidth() const { return pictures_.front().GetWidth(); }
    void SetState(int percent, bool charging, bool onMains);
    void Update();  // shows the picture that is due; often enough for it to blink
    void ShowToolTip() const;

private:
    CPageLayoutItem& item_;
    std::vector<CBitmapDC> pictures_;
    int percent_ = 100;
    bool isCharging_ = true;
    bool isOnMains_ = true;
};

}  // namespace nfgui
