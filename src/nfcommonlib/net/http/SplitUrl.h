#pragma once

#include <string>
#include <string_view>

inline constexpr int kHttpPort = 80, kHttpsPort = 443;

// "https://user:word@host:8000/path?query" taken apart.
struct UrlParts {
    bool isSecure = false;  // https
    std::string user;       // with the password, "" when there is none
    std::string host;
    int port = kHttpPort;  // or the usual one of https; 0 when the text after ":" is no port
    std::string path = "/";

    bool IsSameServer(const UrlParts& other) const;
    std::string GetHostAndPort() const;  // "host:8000", or "host" with the usual port
};

UrlParts SplitUrl(std::string_view url);
