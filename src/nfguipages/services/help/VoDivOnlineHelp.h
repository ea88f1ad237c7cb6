#pragma once

#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/services/help/HelpTexts.h"

namespace nfgui {

class CVoDivPage_Adjust;
class CVoDivPage_SubCategories;
struct CVoDivWindowParams;

// Composes the answer to whatever the operator points at in help mode.
class CVoDivOnlineHelp : public CVoDivWindowHelp, public CVoDivDisplayHelp {
public:
    CVoDivOnlineHelp(CNfObjectMgr& tree, CVoDivPageHost& host, const CVoDivWindowParams& params)
        : texts_(tree), host_(host), params_(params) {}

    bool GetItemHelp(const CVoDivItem& item, COnlineHelpContent& answer) override;
    bool GetPageHelp(CVoDivPage& page, const CControlNotify& query, COnlineHelpContent& answer) override;
    bool GetCrumbHelp(Crumb crumb, COnlineHelpContent& answer) override;

    bool GetInstanceHelp(const CStringAbbr& instance, COnlineHelpContent& answer) override;
    bool GetCoreHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, COnlineHelpContent& answer) override;
    bool GetCategoryHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, const CStringAbbr& page,
                         COnlineHelpContent& answer) override;
    bool GetMemoryHelp(int memory, COnlineHelpContent& answer) override;
    bool GetDragHandleHelp(bool isUpper, COnlineHelpContent& answer) override;
    bool GetMenuButtonHelp(COnlineHelpContent& answer) override;
    bool GetPrioritySelectorHelp(const CVoDivItem* shown, COnlineHelpContent& answer) override;
    bool GetOffAirHelp(COnlineHelpContent& answer) const { return Look("Composite", "status_composite", answer); }

    bool GetDisplayHelp(const CVoDivDispObject& display, COnlineHelpContent& answer) override;
    bool GetMetersHelp(const CVoDivDispObject& display, const CNfMeterSource* meter,
                       COnlineHelpContent& answer) override;
    bool GetDisplayPageHelp(DisplayPageList list, const CSelectorItem& entry, COnlineHelpContent& answer) override;
    bool GetCustomDisplayHelp(const AudioSourceEntry& entry, COnlineHelpContent& answer) override;
    bool GetAudioSetHelperHelp(const AudioSourceEntry& entry, COnlineHelpContent& answer) override;
    bool GetAudioMonHelp(const AudioSourceEntry* entry, COnlineHelpContent& answer) override;

    void SetLocalTree(CNfObjectMgr* tree) { texts_.SetLocalTree(tree); }

private:
    static constexpr int kSelected = -1;

    bool Look(const char* titles, const std::string& id, COnlineHelpContent& answer) const;
    std::string DescribeParameter(const CNfParameter& parameter) const;
    bool GetAdjustPageHelp(const CVoDivPage_Adjust& page, const std::string& suffix, COnlineHelpContent& answer) const;
    bool GetSubcategoryHelp(const CVoDivPage_SubCategories& page, int index, COnlineHelpContent& answer) const;
    // About an entry of one of the three lists, below those that are selected above it.
    bool GetNavigationHelp(Crumb level, int index, COnlineHelpContent& answer) const;
    bool GetPlaceHelp(const CStringAbbr& instance, const CStringAbbr* core, const CStringAbbr* page,
                      COnlineHelpContent& answer) const;

    CHelpTexts texts_;
    CVoDivPageHost& host_;
    const CVoDivWindowParams& params_;
};

}  // namespace nfgui
