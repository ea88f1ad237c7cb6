#include "farview/launcher/LauncherSession.h"

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nftcp/client/NfTcpClient.h"

namespace farview {
namespace {

using namespace nfgui;
using Event = VoDivWindowEvent::Type;

CVoDivWindowParams MakeWindowParams(const Program& program, const Rect& rect, const ControlMode& mode) {
    constexpr int kGlisseoSkin = 2;
    CVoDivWindowParams params = mode.MakeWindowParams();
    params.title = program.displayName;
    params.rect = rect;
    params.skin = HasOption(program.options, "gliskin") ? kGlisseoSkin : 0;
    return params;
}

// "Corvex 3.30.73: Hilltop", down to "Corvex:Hilltop".
CStringAbbr MakeProductTitle(const CNfProductInfo& product, const std::string& place) {
    CStringAbbr version;
    version.Variants = {" " + product.version, ""};
    const CStringAbbr title = CStringAbbr::StringAbbrCat(product.productName, &version, "");
    if (place.empty()) return title;
    CStringAbbr ending;
    ending.Variants = {place};
    return CStringAbbr::StringAbbrCat(title, &ending, ": ");
}

}  // namespace

CLauncherSession::CLauncherSession(const Program& program, Owner& owner, std::unique_ptr<CNfTcpClient> client,
                                   const Rect& rect, const ControlMode& mode)
    : program_(program), owner_(owner) {
    const std::string settingsPath = program.homeFolder + RemoteSettingsName(client->GetProductInfo());
    session_ =
        std::make_shared<CSession>(program, std::move(client), settingsPath, MakeWindowParams(program, rect, mode),
                                   std::bind_front(&CLauncherSession::OnGuiWindowEvent, this));
}

bool CLauncherSession::CreateSessionWindow(bool useSavedSettings) {
    return session_->OpenWindow(session_->GetFreeNumber(), useSavedSettings);
}

bool CLauncherSession::IsConnected() {
    return session_->GetClient().GetState() == NfTcpLinkState::Connected;
}

void CLauncherSession::OnGuiWindowEvent(int number, CSession::Window& window, const VoDivWindowEvent& event) {
    if (const std::string place = window.GetPlace(); !place.empty()) place_ = place;
    relay_.PostTask([this, number, type = event.type] { Handle(number, type); });
}

void CLauncherSession::Handle(int number, Event type) {
    switch (type) {
        case Event::Shown:
            owner_.OnSessionShown();
            session_->BringToForeground(number);
            return;
        case Event::NewWindow: {
            const std::weak_ptr<CSession> session = session_;
            const bool useSavedSettings = AskToUseSavedSettings(program_.displayName);
            if (!session.expired()) CreateSessionWindow(useSavedSettings);
            return;
        }
        case Event::CloseRequested:
        case Event::Destroyed:
            session_->CloseWindow(number);
            break;
        case Event::ConnectionLost:
        case Event::Reconnect:
            session_->CloseAllWindows();
            break;
        default:
            return;
    }
    if (!session_->GetWindowNumbers().empty()) return;
    owner_.OnSessionEnded(MakeProductTitle(session_->GetClient().GetProductInfo(), place_), type == Event::Reconnect);
}

}  // namespace farview
