#pragma once

#include "nfguipages/base/VoDivPageHost.h"

class CStringAbbr;

namespace nfgui {

// The questions that the main window puts to the online help, besides those of its pages. Each answers whether it has
// filled in the record.
class CVoDivWindowHelp : public CVoDivHelpSource {
public:
    virtual bool GetInstanceHelp(const CStringAbbr& instance, COnlineHelpContent& answer) = 0;
    virtual bool GetCoreHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, COnlineHelpContent& answer) = 0;
    virtual bool GetCategoryHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, const CStringAbbr& page,
                                 COnlineHelpContent& answer) = 0;
    virtual bool GetMemoryHelp(int memory, COnlineHelpContent& answer) = 0;  // from 0
    virtual bool GetDragHandleHelp(bool isUpper, COnlineHelpContent& answer) = 0;
    virtual bool GetMenuButtonHelp(COnlineHelpContent& answer) = 0;
    virtual bool GetPrioritySelectorHelp(const CVoDivItem* shown, COnlineHelpContent& answer) = 0;
};

}  // namespace nfgui
