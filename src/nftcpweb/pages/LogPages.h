#pragma once

#include <string>
#include <utility>

#include "nftcpweb/NfHttpRequest.h"

// "/log": the newest file of each log. "/log/history/" and "/dump/": the two folders themselves, and nothing that a
// link in them leads out to. Memory dumps are for those who may set the administrator's password.
class CLogPages final : public CNfHttpCustomHandler {
public:
    // Each folder ends with a separator; an empty one is not served.
    CLogPages(std::string productName, std::string logFolder, std::string dumpFolder)
        : productName_(std::move(productName)), logFolder_(std::move(logFolder)), dumpFolder_(std::move(dumpFolder)) {}

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

private:
    void ShowLatestLogs(CNfHttpRequest& request) const;

    const std::string productName_, logFolder_, dumpFolder_;
};
