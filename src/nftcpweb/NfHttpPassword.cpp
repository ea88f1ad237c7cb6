#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/Base64.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/threads/Clock.h"

// The administrator's password, given the way browsers and curl know: "curl -u :PASSWORD".

namespace {

constexpr uint32_t kGuessDelayMs = 1000;

// Of "Basic" and then "name:password" in base64. The name does not count.
std::string ReadPassword(std::string authorization) {
    constexpr std::string_view kScheme = "Basic ";
    if (!authorization.starts_with(kScheme)) return "";
    SearchReplace(authorization, "+", "*");  // the alphabet of our own decoder
    SearchReplace(authorization, "/", "-");
    const std::vector<uint8_t> bytes = DecodeBase64(std::string_view(authorization).substr(kScheme.size()), '=');
    const std::string pair(bytes.begin(), bytes.end());
    return TextFromWeb(pair.substr(pair.find(':') + 1));
}

}  // namespace

bool CNfHttp::IsAdministrator(const CWebConnection& connection) {
    const std::string password = options_.getAdminPassword ? options_.getAdminPassword() : "";
    if (password.empty()) return connection.GetRequest().clientAddress == "127.0.0.1";
    const std::optional<std::string> authorization = connection.GetHeader("Authorization");
    if (!authorization) return false;
    const std::scoped_lock lock(guessLock_);  // those who guess wait in one line
    if (ReadPassword(*authorization) == password) return true;
    platform::SleepMs(kGuessDelayMs);
    return false;
}

bool CNfHttp::AdmitToPasswords(CWebConnection& connection) {
    const CNfParameter* const password =
        options_.objectMgr ? options_.objectMgr->FindParameterByName("security_password") : nullptr;
    const bool maySetIt = !password || (IsParameterVisible(*password) && password->MayChange(kNfNoLogin));
    if (maySetIt || IsAdministrator(connection)) return true;
    AskForPassword(connection);
    return false;
}

void CNfHttp::AskForPassword(CWebConnection& connection) const {
    connection.SendError(401, "This needs the administrator's password; curl takes it as \"-u :PASSWORD\"",
                         "WWW-Authenticate: Basic realm=\"Administrator\", charset=\"UTF-8\"\r\n");
}
