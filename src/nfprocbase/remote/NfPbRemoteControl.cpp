#include "nfprocbase/remote/NfPbRemoteControl.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/config/NfPbConfig.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kCoresForHaste = 4;  // with fewer, a client that logs in may not crowd out the audio threads

// The front panel runs on this machine and has nobody to type a password.
CNfTcpServerInitStruct LocalRules(const CNfPbConfig& config) {
    CNfTcpServerInitStruct settings;
    if (platform::ProcessorCount() >= kCoresForHaste) settings.handshakeSettleMs = 0;
    settings.trustLocalConnections = true;
    settings.asksLocalForPassword = config.GetCfgInt("remote_ask_local", 0) != 0;
    return settings;
}

}  // namespace

void CNfPbRemoteControl::DeclareOutboundConnections(CNfBuilder& tree, const CNfPbGroupPlacement& placement) {
    if (process_.setup->remotePort == 0) return;
    PlaceGroup(tree, placement,
               MakeTitle("Outbound Connection|Outbound\nConnection|Outbound Conn|Outbound\nConn|Outbnd Conn|"
                         "Outbnd\nConn|O/b Conn|O/b\nConn|O/b Con"),
               "nfpb_outbound");
    for (int i = 0; i < process_.setup->outboundConnectionCount; ++i) outbound_.emplace_back().Init(tree, i);
}

void CNfPbRemoteControl::Start(CNfBuilder& tree, CNfPbConfig& config, const std::vector<std::string>& passwords) {
    if (process_.setup->remotePort != 0) StartServer(tree, config, passwords);
    if (process_.setup->configRemotePort != 0) StartConfigServer(config, passwords.empty() ? "" : passwords.front());
}

void CNfPbRemoteControl::StartServer(CNfBuilder& tree, CNfPbConfig& config, const std::vector<std::string>& passwords) {
    logs_.LogStep("PBI: InitTcpServer");
    const CNfProcBaseInitStruct& setup = *process_.setup;
    CNfTcpServerInitStruct settings = LocalRules(config);
    settings.passwords = passwords;
    settings.blankPasswordAllowed = passwords.empty() || setup.tcpServerOptionC;
    settings.objectMgr = &tree;
    settings.log = &logs_.startup;
    settings.basePort = config.GetCfgInt("remote_port", setup.remotePort);
    settings.maxConnections = config.GetCfgInt("remote_max_clients", settings.maxConnections);
    settings.hasOwnTimeout = setup.tcpServerOptionA;
    settings.timeoutMs = setup.tcpServerOptionB;
    process_.hooks->OnTcpServerOptions(settings);
    if (!Open(server_, settings, "Remote")) return;
    for (CNfRevCon& connection : outbound_) connection.AttachTcpServer(server_);
}

void CNfPbRemoteControl::StartConfigServer(CNfPbConfig& config, const std::string& adminPassword) {
    logs_.LogStep("PBI: InitConfigTcpServer");
    CNfTcpServerInitStruct settings = LocalRules(config);
    settings.passwords = {adminPassword};
    settings.blankPasswordAllowed = false;
    settings.isLocalOnly = true;
    settings.objectMgr = config.GetBuilder();
    settings.basePort = config.GetCfgInt("config_remote_port", process_.setup->configRemotePort);
    Open(configServer_, settings, "Configuration");
}

bool CNfPbRemoteControl::Open(CNfTcpServer& server, const CNfTcpServerInitStruct& settings, const char* portName) {
    if (settings.basePort == 0) return false;  // the operator has switched it off
    if (server.Init(settings)) {
        logs_.startup.Log(kLogInfo, "%s port: %i", portName, server.GetPort());
        return true;
    }
    faults_.push_back(FormatString("%s port %i cannot be opened", portName, settings.basePort));
    logs_.startup.Log(kLogError, "%s", faults_.back().c_str());
    return false;
}

void CNfPbRemoteControl::SetPassword(int level, const std::string& password, const CNfParameterCallback* sender) {
    server_.SetPassword(level, password, sender);
    if (level == 0) configServer_.SetPassword(level, password, sender);
}

void CNfPbRemoteControl::RequestStop() {
    for (CNfRevCon& connection : outbound_) connection.StopRequest();
    logs_.startup.Log(kLogDebug, "PrimeKill NfTcpServer");
    server_.PrimeKill();
    logs_.startup.Log(kLogDebug, "PrimeKill NfConfigTcpServer");
    configServer_.PrimeKill();
}

void CNfPbRemoteControl::Stop() {
    for (CNfRevCon& connection : outbound_) connection.Quit();
    logs_.startup.Log(kLogDebug, "ServerQuit");
    server_.Shutdown();
    logs_.startup.Log(kLogDebug, "ServerQuitDone");
    logs_.startup.Log(kLogDebug, "ConfigServerQuit");
    configServer_.Shutdown();
    logs_.startup.Log(kLogDebug, "ConfigServerQuit done");
}
