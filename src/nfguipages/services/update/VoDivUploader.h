#pragma once

#include <memory>
#include <string>

#include "nfguilib/messages/Watched.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/services/StandIns.h"
#include "nfguipages/services/files/FileUpload.h"

namespace nfgui {

// The button that sends an update package to the engine; its title shows the progress. The package is only read here,
// never run: its signature is for the engine to check, which has the key.
class CVoDivUploader : public CWatchable {
public:
    CVoDivUploader(const ServiceSite& site, const CNfParameter& placeholder);

    CNfParameter* GetParameter() const { return button_.get(); }
    [[nodiscard]] bool StartUpload(const std::string& path, std::string& reason);

private:
    void SelectAndUpload();

    const ServiceSite site_;
    const std::string options_;
    const std::unique_ptr<CNfParameter> uploading_, button_;
    CGuiParameterWatch watch_;
    CFileUpload upload_;
};

}  // namespace nfgui
