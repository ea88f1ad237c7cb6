#pragma once

#include <string>
#include <string_view>

// "https://user:word@host:8000/path?query" taken apart.
struct UrlParts {
    bool isSecure = false;  // https
    std::string user;       // with the password, "" when there is none
    std::string host;
    int port = 80;  // 443 for https; 0 when the text after ":" is no port
    std::string path = "/";

    bool IsSameServer(const UrlParts& other) const;
};

UrlParts SplitUrl(std::string_view url);
