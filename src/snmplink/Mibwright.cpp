#include "snmplink/Mibwright.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "snmplink/EventLog.h"

namespace snmplink {
namespace {

constexpr int kKeepAliveMs = 2000, kMaintenanceMs = 200;
constexpr uint32_t kTestColour = 0xFFFFA0, kConnectedColour = 0xA0FFA0, kMissingColour = 0xFFA0A0;

constexpr NfRow kTestMode = {.key = "snmp_test_mode",
                             .title = "SNMP Test Mode|Test Mode",
                             .control = nftoggle,
                             .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset | NfFlag::NoModified};

struct StatusLook {
    const char* titles;  // "#" stands for the number of connections
    uint32_t colour;
};

StatusLook ChooseLook(int connections, bool isTesting, bool withSettings) {
    if (connections == 0) {
        return {"SNMP agent not connected|Agent not connected", withSettings ? kNfNoColour : kMissingColour};
    }
    if (isTesting) return {"SNMP TEST MODE (# connections)|SNMP TEST MODE (# conns)|TEST MODE (# conns)", kTestColour};
    if (connections > 2) return {"# SNMP agents connected|# agents connected", kConnectedColour};
    return {"SNMP agent connected|Agent connected", kConnectedColour};
}

}  // namespace

CMibwright::CMibwright() {
    RegisterExternalTcpConsole("Mibwright DLL (external)", snmp::kAgentConsolePort);
}

CMibwright::~CMibwright() {
    keepAliveTimer_.Stop();
    maintenanceTimer_.Stop();
}

bool CMibwright::Init(const CMibwrightInitStruct& setup) {
    setup_ = setup;
    if (setup.withSettings && setup.agentSettingsFile.empty()) {
        Warn("No SNMP: the agent file has no name");
        return false;
    }
    DeclareParameters(*setup.builder);
    if (!feed_.Listen(setup.port)) {
        const std::string fault = FormatString("No SNMP: port %i is in use", setup.port);
        status_->title = MakeTitle((fault + "|No SNMP").c_str());
        Warn(fault);
        return false;
    }
    if (setup.withSettings) agentSetup_.DeclareAccess(*setup.builder);
    page_.emplace(CTestPage::Setup{*setup.builder, feed_, *testMode_,
                                   setup.withSettings ? &agentSetup_.GetEnable() : nullptr, setup.urlPrefix,
                                   setup.extraPageText});
    return true;
}

void CMibwright::DeclareParameters(CNfBuilder& tree) {
    tree.SetGroupTitle(setup_.groupTitle);
    testMode_ = tree.AddParameter(NfMakeParameter(kTestMode, this));
    testMode_->userMask = 0;  // it keeps alarms from the station's monitoring
    if (setup_.withSettings) agentSetup_.DeclareEnable(tree);
    status_ = tree.AddParameter(NfMakeParameter(NfLabel("snmp_agent_connection", "")));
    if (setup_.withSettings) agentSetup_.DeclareInfo(tree, setup_.location, setup_.hasLocationPlaceholder);
}

std::vector<CNfParameter*> CMibwright::ListPublished() const {
    std::vector<CNfParameter*> published;
    for (int i = 0; i < setup_.builder->GetParameterCount(); ++i) {
        CNfParameter* const parameter = setup_.builder->GetParameter(i);
        if (parameter && parameter->controlType == nfalarm) published.push_back(parameter);
    }
    for (CNfParameter* const parameter : setup_.published) {
        if (std::ranges::find(published, parameter) == published.end()) published.push_back(parameter);
    }
    return published;
}

void CMibwright::Start() {
    const std::vector<CNfParameter*> published = ListPublished();
    for (CNfParameter* const parameter : published) parameter->AddCallback(this);
    feed_.Start(published);
    if (setup_.withSettings) agentSetup_.Start(setup_.agentSettingsFile);
    keepAliveTimer_.SetName("CMibwright::keepAliveTimer");
    keepAliveTimer_.Start(this, kKeepAliveMs);
    maintenanceTimer_.SetName("CMibwright::maintenanceTimer");
    maintenanceTimer_.Start(this, kMaintenanceMs);
}

void CMibwright::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!page_) return;
    if (!parameter && kind == NfKind::Loaded && !isStarted_.exchange(true)) Start();
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged) || testMode_->GetValue() != 0) return;
    // Wherever the test is ended, the agent must get rid of its values.
    parameter == testMode_ ? feed_.SendAllValues() : feed_.SendValue(*parameter);
}

void CMibwright::OnTimer(CUtilityTimer* timer) {
    timer == &keepAliveTimer_ ? feed_.SendKeepAlive() : UpdateStatus();
}

void CMibwright::UpdateStatus() {
    const std::pair state(feed_.GetConnectionCount(), testMode_->GetValue() != 0);
    if (std::exchange(shown_, state) == state) return;
    const StatusLook look = ChooseLook(state.first, state.second, setup_.withSettings);
    CStringAbbr title = MakeTitle(look.titles);
    title += MakeTitle("Agent Connections: #|Agent Conn: #");
    title.SearchReplace("#", std::to_string(state.first).c_str());
    status_->SetTitle(this, title);
    status_->SetColour(this, look.colour);
}

bool CMibwright::NfHttp_HandleRequest(CNfHttpRequest& request) {
    const size_t length = setup_.urlPrefix.size();
    if (!EqualNoCase(request.path.substr(0, length), setup_.urlPrefix)) return false;
    if (page_) {
        page_->Answer(request, request.path.substr(length));
    } else {
        request.status = 503;
        request.body = "The SNMP link could not be started. The log \"Event\" says why.";
    }
    return true;
}

bool CMibwright::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = "SNMP";
    path = setup_.urlPrefix;
    return setup_.hasMenuEntry;
}

void CMibwright::PrimeKill() {
    keepAliveTimer_.Suspend();
    maintenanceTimer_.Suspend();
    agentSetup_.RequestStop();
    feed_.RequestStop();
}

void CMibwright::Stop() {
    keepAliveTimer_.Stop();
    maintenanceTimer_.Stop();
    agentSetup_.Stop();
    feed_.Stop();
    for (CNfParameter* const parameter : feed_.GetPublished()) parameter->RemoveCallback(this);
}

}  // namespace snmplink
