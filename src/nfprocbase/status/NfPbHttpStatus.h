#pragma once

#include <string>
#include <vector>

#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nftcpweb/NfHttpRequest.h"

class CNfHttp;
class CNfObjectMgr;
class CNfParameter;
class CNfProcBaseStatus;

// Idle: no program has one. Adds markup of its own to the status page.
class CNfPbHttpStatus_Custom {
public:
    virtual ~CNfPbHttpStatus_Custom() = default;
    virtual void AppendHtml(const CNfHttpRequest& request, std::string& page) = 0;
};

// The alarms that the page shows and acknowledges.
class CNfPbHttpStatus_Alarms {
public:
    virtual ~CNfPbHttpStatus_Alarms() = default;
    virtual bool IsActive() = 0;
    virtual std::vector<CNfParameter*> GetAlarms() = 0;  // those with an empty text are not shown
    virtual void Acknowledge() = 0;
};

struct CNfPbHttpStatusSetup {
    CNfHttp* http = nullptr;
    CNfObjectMgr* objectMgr = nullptr;
    CNfProcBaseStatus* status = nullptr;
    std::vector<CNfParameter*> extraItems;  // null is left out
    std::vector<CNfPbHttpStatus_Custom*> customSections;
    CNfPbHttpStatus_Alarms* alarms = nullptr;  // absent: no alarm section
};

// "/status": the unit at a glance, on a page that loads itself anew ("/status?refresh=15").
class CNfPbHttpStatus final : public CNfHttpCustomHandler {
public:
    void Init(const CNfPbHttpStatusSetup& setup);

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

private:
    CNfPbHttpStatusSetup setup_;
    CNfProductInfo productInfo_;
    std::vector<CNfParameter*> items_;
    CNfHttpRegistration registration_;  // the last: no request is inside when the others go
};
