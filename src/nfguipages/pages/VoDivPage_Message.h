#pragma once

#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// A message of the engine that fills the page, and perhaps one more parameter, such as a button, along the bottom.
class CVoDivPage_Message : public CVoDivPage {
public:
    void Layout(const Rect& area, bool first) override;

private:
    CNfParameter* FindLast(const char* keyPrefix) const;

    CVoDivItem* text_ = nullptr;
    CVoDivItem* bottom_ = nullptr;
};

}  // namespace nfgui
