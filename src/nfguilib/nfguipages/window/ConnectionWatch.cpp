#include "nfguipages/window/ConnectionWatch.h"

#include <utility>

#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/window/WindowParts.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

enum Answer { kReconnect = 5, kClose = 1002 };

}  // namespace

CConnectionWatch::CConnectionWatch(WindowParts& parts) : parts_(parts) {
    CNfTcpClient& client = *parts.context.params.client;
    watch_.Watch(&client);
    // The link may have ended while the window was being made.
    if (client.GetState() == NfTcpLinkState::Failed) watch_.OnConnectionLost();
}

void CConnectionWatch::OnConnectionLost() {
    if (std::exchange(isLost_, true)) return;
    const CWindowContext& context = parts_.context;
    if (context.params.askBeforeReconnect && !context.params.frontPanel) return AskAboutReconnecting();
    context.TellOwner(VoDivWindowEvent::Type::ConnectionLost);
}

void CConnectionWatch::AskAboutReconnecting() {
    const CWindowContext& context = parts_.context;
    CGlMessageBoxParams box;
    box.owner = &context.GetPhysicalWindow();
    box.caption = context.GetProduct().productName.Get(0) + " Connection Lost";
    box.text = "TCP/IP connection to " + context.GetProduct().hostName + " lost!";
    box.pictureId = SkinPicture::Error;
    box.buttons = {{"Close", kClose}};
    box.escapeResult = kClose;
    if (context.params.callback) {
        box.AddButton("Reconnect", kReconnect);
        box.defaultButton = 1;
    }

    const Watched window(&context.window);
    const int answer = RunGlMessageBox(box);
    if (!window || !window->IsCreated()) return;  // and this watch has gone with it
    if (answer == kReconnect) return context.TellOwner(VoDivWindowEvent::Type::Reconnect);
    context.GetPhysicalWindow().PostClose();
}

void CConnectionWatch::OnInstanceTitleChanged(int instance, const CNfTitle& title) {
    parts_.tree.SetInstanceTitle(instance, title.first);
}

void CConnectionWatch::OnCoreTitleChanged(int instance, int core, const CNfTitle& title) {
    parts_.tree.SetCoreTitle(instance, core, title.first);
}

void CConnectionWatch::OnVisListTitleChanged(int /*list*/, const CNfTitle& /*title*/) {
    parts_.context.Request(CWindowContext::Update::Navigation);  // which renews the location text
}

void CConnectionWatch::OnAudioListTitleChanged(int /*list*/, const CNfTitle& /*title*/) {
    parts_.context.Request(CWindowContext::Update::Everything);
}

void CConnectionWatch::OnVisGraphDataListTitleChanged(CNfVis* /*vis*/, int /*list*/) {
    parts_.context.Request(CWindowContext::Update::Everything);
}

}  // namespace nfgui
