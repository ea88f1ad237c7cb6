#include "nfguipages/window/ConnectionWatch.h"

#include <utility>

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
    parts_.audio.Stop();
    const CWindowContext& context = parts_.context;
    if (context.params.askBeforeReconnect && !context.params.frontPanel) return AskAboutReconnecting();
    context.TellOwner(VoDivWindowEvent::Type::ConnectionLost);
}

// Every window of the link asks. None waits in a loop of its own, or only the last one's answer would be heard.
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
    box.notifyTarget = this;
    question_->DoModal(box);
    if (!question_->IsCreated()) context.GetPhysicalWindow().PostClose();
}

bool CConnectionWatch::OnControlNotify(CControlNotify& answer) {
    if (answer.value == kReconnect) {
        parts_.context.TellOwner(VoDivWindowEvent::Type::Reconnect);
    } else {
        parts_.context.GetPhysicalWindow().PostClose();
    }
    return true;
}

void CConnectionWatch::OnInstanceTitleChanged(int instance, const CNfTitle& title) {
    parts_.tree.SetInstanceTitle(instance, title.first);
}

void CConnectionWatch::OnCoreTitleChanged(int instance, int core, const CNfTitle& title) {
    parts_.tree.SetCoreTitle(instance, core, title);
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
