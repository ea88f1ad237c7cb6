#pragma once

#include <memory>

#include "newframeworklib/media/NfRemovableMedia.h"
#include "nfguilib/messages/Watched.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/services/update/NfSoftwareUpdateHandler.h"

namespace nfgui {

class CPhysicalWindow;

// A front panel's button "Update from USB". Where the placeholder's option text names a mount point, the button is grey
// until a medium is there.
class CVoDivSoftwareUpdate : public CWatchable {
public:
    CVoDivSoftwareUpdate(CPhysicalWindow& window, CWatchdogLink* watchdog, const CNfParameter& placeholder);
    ~CVoDivSoftwareUpdate() { media_.Stop(); }  // its thread changes the button

    CNfParameter* GetParameter() const { return button_.get(); }

private:
    void OnPressed();

    CPhysicalWindow& window_;
    const CNfSoftwareUpdateHandler handler_;
    CNfRemovableMedia media_;
    std::unique_ptr<CNfParameter> button_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
