#include "nfcommonlib/net/http/WebAddress.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace {

// "http://host:8000", or with a login "http://name:password@host:8000".
std::string ServerOf(const UrlParts& parts, const std::string& login = "") {
    return (parts.isSecure ? "https://" : "http://") + login + (login.empty() ? "" : "@") + parts.GetHostAndPort();
}

// A whole address, or a place on the server of the base, which then gets the login of the base again.
std::string Resolve(const UrlParts& base, std::string_view location) {
    std::string url;
    const size_t schemeEnd = location.find("://");
    if (schemeEnd != std::string_view::npos && schemeEnd < location.find_first_of("/?")) {
        url = location;
    } else if (location.starts_with("//")) {
        url = (base.isSecure ? "https:" : "http:") + std::string(location);
    } else if (location.starts_with('/')) {
        url = ServerOf(base) + std::string(location);
    } else {
        const std::string path = base.path.substr(0, base.path.find('?'));
        url = ServerOf(base) + path.substr(0, path.rfind('/') + 1) + std::string(location);
    }
    UrlParts parts = SplitUrl(url);
    // Icecast calls its secure port "http" in the playlists that it serves there.
    if (base.isSecure && !parts.isSecure && parts.port == base.port && EqualNoCase(parts.host, base.host)) {
        url.replace(0, url.find("://"), "https");
        parts.isSecure = true;
    }
    const bool needsLogin = parts.user.empty() && !base.user.empty() && parts.IsSameServer(base);
    return needsLogin ? url.insert(url.find("://") + 3, base.user + "@") : url;
}

}  // namespace

CWebAddress::CWebAddress(std::string url) : url_(std::move(url)), parts_(SplitUrl(url_)) {}

// Servers know their names in UTF-8.
CWebAddress CWebAddress::FromSetting(std::string_view url) {
    return CWebAddress(platform::Utf8FromText(TrimmedCopy(url)));
}

CWebAddress CWebAddress::Named(std::string_view location, bool isServerHere) const {
    CWebAddress next(Resolve(parts_, location));
    next.referer_ = ServerOf(parts_) + "/";
    next.isFromElsewhere_ = isFromElsewhere_ || !isServerHere;
    return next;
}

CWebAddress CWebAddress::WithPath(std::string_view path) const {
    CWebAddress other(ServerOf(parts_, parts_.user) + std::string(path));
    other.referer_ = referer_;
    other.isFromElsewhere_ = isFromElsewhere_;
    return other;
}
