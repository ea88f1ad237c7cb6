#pragma once

#include <string>
#include <string_view>

#include "nfcommonlib/net/http/SplitUrl.h"

// An address to fetch, with who named it. Whoever runs a web server, or sits on the way to one, can name any address in
// a redirect or playlist: also one of this machine, whose web pages do what a local caller asks. So the HTTP client
// takes no plain text, and treats what a server named with less trust:
//
//     http.Connect(CWebAddress::FromSetting(url), 0, "GET");       // an operator wrote it
//     http.Connect(http.NamedByReply(playlistEntry), 0, "GET");    // the server wrote it
class CWebAddress {
public:
    CWebAddress() = default;  // names nothing
    static CWebAddress FromSetting(std::string_view url);

    // What the server behind this address names: a whole address, or a place on the same server.
    CWebAddress Named(std::string_view location, bool isServerHere) const;
    // Another page of the same server, for whoever named this one. The path begins with "/".
    CWebAddress WithPath(std::string_view path) const;

    const std::string& GetUrl() const { return url_; }
    const UrlParts& GetParts() const { return parts_; }

    const std::string& GetReferer() const { return referer_; }  // the server that named it; empty for a setting's
    // A server on another machine had a say in it.
    bool IsFromElsewhere() const { return isFromElsewhere_; }

private:
    explicit CWebAddress(std::string url);

    std::string url_;
    UrlParts parts_;
    std::string referer_;
    bool isFromElsewhere_ = false;
};
