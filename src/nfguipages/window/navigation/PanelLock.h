#pragma once

#include <memory>
#include <vector>

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/pages/builder/VoDivPageBuilder.h"

namespace nfgui {

class CWindowContext;

// The lock of a front panel, and the page that asks for a password while it is locked. The passwords are compared
// here, since the panel is connected as the administrator and so knows them all.
class CPanelLock {
public:
    explicit CPanelLock(CWindowContext& context);
    ~CPanelLock();

    bool CanLock() const;  // a front panel whose administrator has a password
    void SetLocked(bool locked);
    CVoDivPageBuilder& GetPage() { return page_; }

private:
    int FindUser(const std::string& typed) const;  // the access level; -1: none
    void Unlock();

    CWindowContext& context_;
    std::vector<const CNfParameter*> passwords_;  // by access level
    CGuiParameterWatch watch_;
    const std::unique_ptr<CNfParameter> password_, unlock_;
    CVoDivPageBuilder page_;
};

}  // namespace nfgui
