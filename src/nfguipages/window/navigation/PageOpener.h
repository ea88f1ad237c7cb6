#pragma once

#include <memory>

#include "nfguipages/pages/VoDivPage.h"
#include "nfguipages/pages/builder/VoDivPageBuilder.h"

namespace nfgui {

class CWindowContext;

// The page area: it holds the one page that is open. The adjust page lies over the page that the navigation names,
// until it closes itself or the operator goes elsewhere.
class CPageOpener {
public:
    explicit CPageOpener(CWindowContext& context);

    CVoDivPage* GetOpenPage() const { return page_.get(); }
    bool IsOpen(PageKind kind) const { return page_ && page_->GetKind() == kind; }

    // Brings the page area up to date, where `current` is the page that the navigation names. True when the page is
    // another one now; it is drawn, but not presented.
    bool OpenCurrentPage(CVoDivPageBuilder* current);
    void OpenPage(CVoDivPageBuilder* builder);  // null only closes

    // These take effect at the window's next update.
    void SetPendingPage(CVoDivPageBuilder* builder);  // opened anew, if it is the open one
    void OpenAdjustPage(CNfParameter* parameter);
    void LeaveAdjustPage();

    CNfParameter* GetAdjustParameter() const { return adjustParameter_; }

private:
    CWindowContext& context_;
    CVoDivPageBuilder adjustBuilder_;
    CNfParameter* adjustParameter_ = nullptr;
    bool isAdjusting_ = false;
    CVoDivPageBuilder* pending_ = nullptr;
    std::unique_ptr<CVoDivPage> page_;
};

}  // namespace nfgui
