#include "nfguipages/window/header/TextWindow.h"

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {

void CTextWindow::Show(const CStringAbbr& title, const std::string& text) {
    CTextPopupParams params;
    params.title = title;
    params.text = text;
    params.parentWindow = &context_.GetPhysicalWindow();
    params.rect.width = params.rect.height = CDPI::Scaled(400);
    params.cursor = context_.pageSettings.cursor;
    params.touchMode = context_.pageSettings.touch;
    params.resizable = params.showCopyButton = !context_.params.frontPanel;
    params.stateStore = context_.params.settings;
    popup_.Open(params);
}

}  // namespace nfgui
