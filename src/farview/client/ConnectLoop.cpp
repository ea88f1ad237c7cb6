#include "farview/client/ConnectLoop.h"

#include "desktop/Desktop.h"
#include "farview/base/Variant.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/messages/GuiSession.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/text/Console.h"

namespace farview {
namespace {

using namespace nfgui;
using State = NfTcpLinkState;

constexpr uint32_t kPollMs = 10, kRetryPauseMs = 1000, kListenFailurePauseMs = 2000;

bool IsQuitting() {
    return Desktop().GetExitCode().has_value();
}

void Pause(uint32_t ms) {
    Desktop().RunUntil([] { return false; }, ms);
}

void WaitWhile(CNfTcpClient& client, State state, const std::string& progress) {
    if (client.CheckHandshakeTimeout() == state) DebugPrintf("%s\n", progress.c_str());
    while (client.CheckHandshakeTimeout() == state && !IsQuitting()) Pause(kPollMs);
}

// A caller that fails its login has come all the same.
bool WaitForCall(CNfTcpClient& client, int port) {
    WaitWhile(client, State::Listening, FormatString("Listening for connection on port %i", port));
    if (IsQuitting()) return false;
    if (client.GetState() != State::Failed || client.GetErrorCode() != NfTcpLinkError::NoConnection) {
        DebugPrintf("Connection received!\n");
        return true;
    }
    DebugPrintf("Connection error\n");
    platform::WriteConsole(FormatString("Connection error on port %i\n", port));
    Pause(kListenFailurePauseMs);
    return false;
}

bool AskForRetry(const CNfTcpClient& client, const CNfTcpConnectInfo& info) {
    constexpr int kRetry = 4;
    CGlMessageBoxParams box;
    box.pictureId = SkinPicture::Error;
    box.caption = std::string(GetVariant().name) + " Connection Failed";
    box.text = FormatString("Couldn't connect to %s port %i", info.host.c_str(), info.port);
    if (!client.GetErrorText().empty()) box.text += "\n\n" + client.GetErrorText();
    box.buttons = {{"Close", kResultCancel}};
    const NfTcpLinkError error = client.GetErrorCode();
    if (error != NfTcpLinkError::ClientTooOld && error != NfTcpLinkError::AccessDenied) box.AddButton("Retry", kRetry);
    return RunGlMessageBox(box) == kRetry;
}

}  // namespace

bool ConnectWithRetries(CNfTcpClient& client, const CNfTcpConnectInfo& info, std::optional<int> retrySeconds,
                        bool mayAsk) {
    const platform::TickMs startTick = platform::TickCount();
    while (!IsQuitting()) {
        if (!info.listen) DebugPrintf("Attempting to connect to host %s, port %i\n", info.host.c_str(), info.port);
        client.Connect(info);
        if (info.listen && !WaitForCall(client, info.port)) return false;
        WaitWhile(client, State::Connecting, "Connecting...");
        WaitWhile(client, State::Handshaking, "Handshaking...");
        if (IsQuitting()) return false;
        if (client.GetState() == State::Connected) return true;

        DebugPrintf("No Connection!\n");
        client.Close();
        const auto elapsedSeconds = static_cast<int>((platform::TickCount() - startTick) / 1000);
        if (!retrySeconds || elapsedSeconds < *retrySeconds) {
            Pause(kRetryPauseMs);
        } else if (!mayAsk || !AskForRetry(client, info)) {
            return false;
        }
    }
    return false;
}

}  // namespace farview
