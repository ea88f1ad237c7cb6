#pragma once

#include <memory>

#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

struct WindowParts;

// What the main window does about the notices of the whole tree: new titles, and the loss of the link.
class CConnectionWatch : private CNfObjectClient, private CWindowMessageCallback {
public:
    explicit CConnectionWatch(WindowParts& parts);

private:
    void OnConnectionLost() override;
    void OnInstanceTitleChanged(int instance, const CNfTitle& title) override;
    void OnCoreTitleChanged(int instance, int core, const CNfTitle& title) override;
    void OnVisListTitleChanged(int list, const CNfTitle& title) override;
    void OnAudioListTitleChanged(int list, const CNfTitle& title) override;
    void OnVisGraphDataListTitleChanged(CNfVis* vis, int list) override;
    void AskAboutReconnecting();
    bool OnControlNotify(CControlNotify& answer) override;

    WindowParts& parts_;
    bool isLost_ = false;
    const std::unique_ptr<CGlMessageBox> question_ = std::make_unique<CGlMessageBox>();
    CGuiTreeWatch watch_{*this};
};

}  // namespace nfgui
