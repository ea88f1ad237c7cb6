#pragma once

#include <string>

#include "nftcpweb/NfHttpRequest.h"

// "/startup_log": the steps of the last starts, as plain text.
class CNfPbStartupLog : public CNfHttpCustomHandler {
public:
    explicit CNfPbStartupLog(std::string path) : path_(std::move(path)) {}

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

private:
    const std::string path_;
};
