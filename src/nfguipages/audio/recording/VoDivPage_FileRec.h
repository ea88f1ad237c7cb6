#pragma once

#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

class CVoDivAudioSetHelper;
class CVoDivDisplayHelp;

// The controls of one recorder, and below them the choice of what it records. The page state of its description is a
// CVoDivAudioSetHelperState.
class CVoDivPage_FileRec : public CVoDivPage {
public:
    explicit CVoDivPage_FileRec(CVoDivDisplayHelp* help);  // which may be absent
    ~CVoDivPage_FileRec() override;

    void Create(const CVoDivPageCreateParams& params) override;
    bool UsesBuilderItems() const override { return true; }
    int GetMargin(const Rect&) const override { return 0; }  // of the grid; Layout keeps one around both parts
    void Layout(const Rect& area, bool first) override;

private:
    int GetControlsHeight(const Rect& area) const;

    CVoDivDisplayHelp* const help_;
    std::unique_ptr<CVoDivAudioSetHelper> sources_;
    int sourceRows_ = 0;
};

}  // namespace nfgui
