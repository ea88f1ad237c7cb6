#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "snmp/settings/Directives.h"

class CNfBuilder;
struct NfRow;

namespace snmplink {

// The settings of snmpd as parameters. They go into a file of our own that snmpd includes, at the start and after every
// change. That takes the administrator's help and may take long, so it has a thread.
class CAgentSetup : private CNfParameterCallback, private CSimpleThreadHandler {
public:
    ~CAgentSetup() override { Stop(); }

    // --- While the tree is declared, in this order; "snmp_test_mode" stands in the current core ---
    CNfParameter* DeclareLocation(CNfBuilder& tree);  // only to have it on another page, before that of SNMP
    void DeclareEnable(CNfBuilder& tree);
    void DeclareInfo(CNfBuilder& tree, CNfParameter* location, bool hasPlaceholder);  // null: a location of its own
    void DeclareAccess(CNfBuilder& tree);

    void Start(const std::string& file);
    void RequestStop() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

    const CNfParameter& GetEnable() const { return *enable_; }

private:
    struct Sink {
        CNfParameter *address, *community;
    };

    CNfParameter* Declare(CNfBuilder& tree, const NfRow& row, int number = 0);
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CAgentSetup"; }
    void ThreadProc(CSimpleThread& thread) override;
    snmp::AgentSettings ReadSettings() const;
    void Apply();
    bool WriteOwnFile(const std::string& text) const;

    std::string file_;
    CNfParameter *enable_ = nullptr, *location_ = nullptr, *contact_ = nullptr;
    std::vector<CNfParameter*> readOnly_, readWrite_;
    std::vector<Sink> sinksV1_, sinksV2_;
    std::atomic<bool> hasChanged_{true};
    CSimpleThread thread_{"CAgentSetup::thread", this};
};

}  // namespace snmplink
