#include "aoip/routing/SondexWebSrv.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/threads/Clock.h"

namespace aoip {

void CSondexWebSrv::OnWebRequest(CWebConnection& connection) {
    constexpr uint32_t kPauseMs = 200;  // it is open to everybody
    platform::SleepMs(kPauseMs);
    const std::string& path = connection.GetRequest().path;
    if (path == "/") return connection.SendMemory("text/html", MakePage(connection));
    if (EqualNoCase(path, "/style.css"))
        return connection.SendMemory("text/css", "body { font-family: sans-serif; }\n");
    const Bytes icon = EqualNoCase(path, "/qdm_icon.png") ? query_.Call(SxQuery::Icon).data : Bytes();
    if (icon.empty()) return connection.SendError(404, "Unknown Resource (" + path + ")");
    connection.SendMemory("image/png", std::string(icon.begin(), icon.end()));
}

std::string CSondexWebSrv::MakePage(const CWebConnection& connection) const {
    constexpr int kUsualWebPort = 7380;
    constexpr size_t kLongestTarget = 255;
    std::string target;
    if (const std::optional<std::string> host = connection.GetHeader("Host")) {
        const int port = query_.GetInt(SxQuery::WebPort);
        target = FormatString("http://%s:%i", CutAtChar(*host, ':').c_str(), port != 0 ? port : kUsualWebPort);
        target = HtmlText(target.substr(0, kLongestTarget));
    }
    const std::string product = HtmlText(query_.GetText(SxQuery::Product));
    const std::string version = HtmlText(query_.GetText(SxQuery::Version));
    return FormatString(
        "<html><head><TITLE>%s</TITLE>\n"
        "<META content=\"text/html; charset=windows-1252\" http-equiv=Content-Type>\n"
        "\n"
        "<!--QDM>\n"
        "<veltraDeviceManagementPattern id=\"%s\">\n"
        "<hostName>%s</hostName>\n"
        "<icon>/qdm_icon.png</icon>\n"
        "<softwareTable>\n"
        "\t<softwareInstalled running=\"true\">%s</softwareInstalled>\n"
        "</softwareTable>\n"
        "</veltraDeviceManagementPattern>\n"
        "<!QDM-->\n"
        "<link href='/style.css' rel='stylesheet' type='text/css'>\n"
        "<meta http-equiv=\"Refresh\" content=\"0; url=%s\" />\n"
        "</head>\n"
        "<body>\n"
        "<a href=\"%s\">%s %s NfHttp server</a>\n"
        "</body>\n"
        "</html>\n",
        product.c_str(), product.c_str(), HtmlText(query_.GetText(SxQuery::HostName)).c_str(), version.c_str(),
        target.c_str(), target.c_str(), product.c_str(), version.c_str());
}

}  // namespace aoip
