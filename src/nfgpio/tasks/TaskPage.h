#pragma once

#include <string>

#include "nftcpweb/NfHttpRequest.h"

namespace nfgpio {

class CNfTaskMgr;

// The web page of the task scripts: their list and an editor. Whatever changes something is a POST with the page's own
// token, which no other site's page can know.
class CTaskPage : public CNfHttpCustomHandler {
public:
    CTaskPage(CNfTaskMgr& tasks, std::string path);

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

private:
    struct Form {
        std::string token, action, name, script;
    };

    Form ReadForm(CNfHttpRequest& request) const;
    std::string Obey(Form& form);  // says what came of it, and leaves in the form what the editor is to show
    std::string Run(const std::string& name);
    std::string Store(const Form& form);
    std::string BeginForm() const;
    void AppendList(const CNfHttp& front, std::string& page) const;
    void AppendEditor(const Form& form, std::string& page) const;

    CNfTaskMgr& tasks_;
    const std::string path_;
    const std::string token_;
};

}  // namespace nfgpio
