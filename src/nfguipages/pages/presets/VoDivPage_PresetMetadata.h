#pragma once

#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// Author, tags, adjustment level and description of the preset in use; the description gets what room is left.
class CVoDivPage_PresetMetadata : public CVoDivPage {
public:
    void Layout(const Rect& area, bool first) override;

private:
    CVoDivItem* author_ = nullptr;
    CVoDivItem* tags_ = nullptr;
    CVoDivItem* level_ = nullptr;
    CVoDivItem* description_ = nullptr;
};

}  // namespace nfgui
