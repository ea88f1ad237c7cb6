#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/text/Base64.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/text/TextCodec.h"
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
    return platform::TextInWindows1252(platform::TextFromOutside(pair.substr(pair.find(':') + 1)));
}

}  // namespace

bool CNfHttp::IsAdministrator(const CWebConnection& connection) {
    const bool hasPassword = options_.getAdminPassword && !options_.getAdminPassword().empty();
    return hasPassword ? BringsPassword(connection) : connection.GetRequest().clientAddress == "127.0.0.1";
}

bool CNfHttp::BringsPassword(const CWebConnection& connection) {
    const std::string password = options_.getAdminPassword ? options_.getAdminPassword() : "";
    const std::optional<std::string> authorization = connection.GetHeader("Authorization");
    if (password.empty() || !authorization) return false;
    const std::scoped_lock lock(guessLock_);  // those who guess wait in one line
    if (ReadPassword(*authorization) == password) return true;
    platform::SleepMs(kGuessDelayMs);
    return false;
}

// Links, pictures and playlists hold addresses, and whoever opens one here sends it as if he had typed it. A browser
// that knows the password sends that along with each of them.
bool CNfHttp::AdmitToSetting(CWebConnection& connection, const CNfParameter& setting, const std::string& change) {
    const WebRequest& request = connection.GetRequest();
    if (!NfOpensMachine(setting) || request.method == "POST") return true;
    if (!IsBrowser(connection) && BringsPassword(connection)) return true;
    AskForPost(connection, setting.GetLookupName(), change);
    return false;
}

// Some programs accept pages as browsers do, so the page too comes with the status of a refusal.
void CNfHttp::AskForPost(CWebConnection& connection, const std::string& target, const std::string& change,
                         const char* button) {
    constexpr int kStatus = 405;
    const std::string allow = "Allow: POST\r\n";
    plainAddresses_.Warn(
        "Web pages: %s asked to change %s by its address alone; that takes wget --post-data= or curl -d ''",
        connection.GetRequest().clientAddress.c_str(), target.c_str());
    if (connection.GetHeader("Accept").value_or("").find("text/html") != std::string::npos) {
        return connection.SendMemory("text/html", BuildButtonPage(change, button), allow + kNoForeignFrame, kStatus);
    }
    connection.SendError(kStatus,
                         "Not changed: a link or playlist could have sent this. Send the same address as a POST, with "
                         "\"wget --post-data=\" or \"curl -d ''\"",
                         allow);
}

// Its form has no address, so it posts the one that the browser shows, whatever a proxy makes of it.
std::string CNfHttp::BuildButtonPage(const std::string& change, const char* button) const {
    std::string page;
    AppendPageHeader(page, "Confirm");
    page += "<p><b>" + HtmlText(change) + "</b></p>\n<form method=\"post\"><input type=\"submit\" value=\"" + button +
            "\"></form>\n<p>Nothing has changed yet: an address alone is not enough, since links and playlists hold "
            "addresses too. Scripts send the same address as a POST.</p>\n";
    AppendPageFooter(page);
    return page;
}

bool CNfHttp::AdmitToPasswords(CWebConnection& connection) {
    const CNfParameter* const password = FindPassword();
    const bool maySetIt = !password || (IsParameterVisible(*password) && password->MayChange(kNfNoLogin));
    if (maySetIt || IsAdministrator(connection)) return true;
    AskForPassword(connection);
    return false;
}

WebLogins CNfHttp::GetLogins(const CWebConnection& connection) {
    const CNfParameter* const password = FindPassword();
    const bool isDemanded = password && !password->MayChange(kNfNoLogin);
    return isDemanded && !IsAdministrator(connection) ? WebLogins::Masked : WebLogins::Shown;
}

const CNfParameter* CNfHttp::FindPassword() const {
    return options_.objectMgr ? options_.objectMgr->FindParameterByName("security_password") : nullptr;
}

void CNfHttp::AskForPassword(CWebConnection& connection) const {
    connection.SendError(401, "This needs the administrator's password; curl takes it as \"-u :PASSWORD\"",
                         "WWW-Authenticate: Basic realm=\"Administrator\", charset=\"UTF-8\"\r\n");
}
