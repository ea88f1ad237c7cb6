#pragma once

#include <string>

#include "nftcpweb/NfHttpRequest.h"

class CNfObjectServer;
class CNfPresetManager;

// "/preset_manager": lists, downloads, uploads and deletes presets.
class CPresetPages final : public CNfHttpCustomHandler {
public:
    explicit CPresetPages(CNfObjectServer& tree) : tree_(tree) {}

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

    static std::string GetPath(const CNfPresetManager& manager);

private:
    void ShowIndex(CNfHttpRequest& request) const;
    void ServePresetManager(CNfHttpRequest& request, CNfPresetManager& manager) const;
    void ShowManager(CNfHttpRequest& request, const CNfPresetManager& manager, const std::string& notice) const;

    CNfObjectServer& tree_;
};
