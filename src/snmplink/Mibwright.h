#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nftcpweb/NfHttpRequest.h"
#include "snmp/agent/LinkProtocol.h"
#include "snmplink/AgentFeed.h"
#include "snmplink/AgentSetup.h"
#include "snmplink/IdleSettings.h"
#include "snmplink/TestPage.h"

namespace snmplink {

struct CMibwrightInitStruct : CMibwrightIdleSettings {
    CNfBuilder* builder = nullptr;
    std::string agentSettingsFile;
    std::vector<CNfParameter*> published;  // besides all alarm parameters
    std::string extraPageText;             // markup
    int port = snmp::kLinkPort;
};

// The engine's end of the SNMP link. The agent inside snmpd keeps no values of its own: it connects here, and gets all
// published parameters and their changes. It begins when the settings have been loaded.
class CMibwright : public CNfHttpCustomHandler, private CNfParameterCallback, private CUtilityTimerCallback {
public:
    CMibwright();
    ~CMibwright() override;

    // On the page that is being declared, and on that of SNMP again.
    CNfParameter* DeclareLocation(CNfBuilder& tree) { return agentSetup_.DeclareLocation(tree); }
    // Declares a page. False, and a line in the log, without a settings file or when the port is taken.
    [[nodiscard]] bool Init(const CMibwrightInitStruct& setup);
    int GetPort() const { return feed_.GetPort(); }
    void PrimeKill();
    void Stop();

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

private:
    void DeclareParameters(CNfBuilder& tree);
    void Start();
    std::vector<CNfParameter*> ListPublished() const;
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CMibwright"; }
    void OnTimer(CUtilityTimer* timer) override;
    void UpdateStatus();

    CMibwrightInitStruct setup_;
    CNfParameter *testMode_ = nullptr, *status_ = nullptr;
    CAgentSetup agentSetup_;
    CAgentFeed feed_;
    std::optional<CTestPage> page_;
    std::atomic<bool> isStarted_{false};
    std::optional<std::pair<int, bool>> shown_;  // connections and test mode
    CUtilityTimer keepAliveTimer_, maintenanceTimer_;
};

}  // namespace snmplink
