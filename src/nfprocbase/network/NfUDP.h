#pragma once

#include <cstdint>
#include <string>

#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/net/Socket.h"

class CNfBuilder;
class CNfObjectServer;

// Plain-text commands for scripts, one a line, without an answer:
//
//     /i0/c0/input_gain_db=3.5     sets a value, runs a command, or with "presetname" loads a preset
//     path+=5   path-=5            moves a slider or toggle by so many steps
//     path<=5   path>=5            raises it to at least so many steps, lowers it to at most
//
// The address of a sender is easily forged, so the port listens on 127.0.0.1 alone until the operator's whitelist names
// another machine, and what is the administrator's alone is set only from here.
class CNfUDP final : private CSimpleThreadHandler {
public:
    static constexpr int kDefaultPort = 7380;

    ~CNfUDP() override { Stop(); }

    // Opens the port and declares its label. False when it is taken.
    [[nodiscard]] bool Init(CNfBuilder& tree, int port = kDefaultPort);
    void Start();  // when the tree is complete
    void StopRequest() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }
    int GetPort() const { return port_; }

    void ApplyLine(const std::string& line, NfCaller caller);

private:
    void ThreadProc(CSimpleThread& thread) override;
    bool Bind(bool isOpenToOthers);

    CNfObjectServer* tree_ = nullptr;
    uint16_t port_ = 0;
    platform::CSocket socket_;
    bool isOpenToOthers_ = false;
    CWhitelistGate gate_{"UDP command port"};
    CEventWarnings refusals_;
    CSimpleThread thread_{"CNfUDP::thread", this};
};
