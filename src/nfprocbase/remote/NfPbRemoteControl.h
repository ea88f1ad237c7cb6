#pragma once

#include <list>
#include <string>
#include <vector>

#include "nfprocbase/NfPbProcess.h"
#include "nftcp/server/NfTcpServer.h"
#include "nftcp/server/outbound/NfRevCon.h"

class CNfPbConfig;
class CNfPbLogs;

// The doors for the remote GUI: the server of the engine's tree with its outbound connections, and that of the
// configuration tree, which only this machine can reach. Made before the engine's tree is declared, and gone after it.
class CNfPbRemoteControl {
public:
    CNfPbRemoteControl(const CNfPbProcess& process, CNfPbLogs& logs) : process_(process), logs_(logs) {}

    // --- In this order, on the thread that starts and stops the process ----------------------------------------------
    void DeclareOutboundConnections(CNfBuilder& tree, const CNfPbGroupPlacement& placement = {});
    // Opens the ports. The passwords are by access level; without any, everybody gets in.
    void Start(CNfBuilder& tree, CNfPbConfig& config, const std::vector<std::string>& passwords);
    void RequestStop();  // waits for nothing; any thread
    void Stop();         // no client reaches the owners of parameters any more

    // Blocks add their package handlers and file callbacks before Start. A server that does not run has port 0.
    CNfTcpServer& GetServer() { return server_; }
    CNfTcpServer& GetConfigServer() { return configServer_; }
    void SetPassword(int level, const std::string& password, const CNfParameterCallback* sender);  // any thread
    const std::vector<std::string>& GetFaults() const { return faults_; }  // ports that could not be opened

private:
    void StartServer(CNfBuilder& tree, CNfPbConfig& config, const std::vector<std::string>& passwords);
    void StartConfigServer(CNfPbConfig& config, const std::string& adminPassword);
    bool Open(CNfTcpServer& server, const CNfTcpServerInitStruct& settings, const char* portName);

    const CNfPbProcess& process_;
    CNfPbLogs& logs_;
    std::vector<std::string> faults_;
    CNfTcpServer server_, configServer_;
    std::list<CNfRevCon> outbound_;
};
