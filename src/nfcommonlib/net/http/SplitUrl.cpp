#include "nfcommonlib/net/http/SplitUrl.h"

#include <algorithm>
#include <charconv>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr std::string_view kSchemeEnd = "://";

int ParsePort(std::string_view text) {
    int port = 0;
    std::from_chars(text.data(), text.data() + text.size(), port);
    return port > 0 && port <= 0xFFFF ? port : 0;
}

}  // namespace

bool UrlParts::IsSameServer(const UrlParts& other) const {
    return isSecure == other.isSecure && port == other.port && EqualNoCase(host, other.host);
}

std::string UrlParts::GetHostAndPort() const {
    return port == (isSecure ? kHttpsPort : kHttpPort) ? host : host + ":" + std::to_string(port);
}

UrlParts SplitUrl(std::string_view url) {
    UrlParts parts;
    // A query may hold another address.
    const size_t schemeEnd = url.find(kSchemeEnd);
    if (schemeEnd != std::string_view::npos && url.find_first_of("/?") > schemeEnd) {
        parts.isSecure = EqualNoCase(url.substr(0, schemeEnd), "https");
        url.remove_prefix(schemeEnd + kSchemeEnd.size());
    }
    parts.port = parts.isSecure ? kHttpsPort : kHttpPort;
    const size_t pathStart = std::min(url.find_first_of("/?"), url.size());
    if (pathStart < url.size()) parts.path = url.substr(pathStart);
    url = url.substr(0, pathStart);
    if (const size_t userEnd = url.find('@'); userEnd != std::string_view::npos) {
        parts.user = url.substr(0, userEnd);
        url.remove_prefix(userEnd + 1);
    }
    if (const size_t hostEnd = url.find(':'); hostEnd != std::string_view::npos) {
        parts.port = ParsePort(url.substr(hostEnd + 1));
        url = url.substr(0, hostEnd);
    }
    parts.host = url;
    return parts;
}
