#pragma once

#include <vector>

#include "aoip/messages/ProtocolText.h"
#include "aoip/sxrp/SxRPQuery.h"
#include "aoip/wire/SxLog.h"

namespace aoip {

// What a command object has of its session.
struct SxRPClient {
    void Send(std::string_view text) { output += text; }

    CSxRPQuery query;
    bool mayWrite = false;
    TickMs now = 0;      // of the server's present pass
    std::string output;  // not yet handed to the connection
};

// One thing that a client can ask for, subscribe to or set: a source, a meter, a port. Every session has its own, and
// all of them belong to the server's thread. Asking subscribes for as long as the session lasts.
class CSxRP_CmdBase {
public:
    CSxRP_CmdBase(SxRPClient& client, int number) : client_(client), number_(number) {}
    virtual ~CSxRP_CmdBase() = default;

    // The tokens begin with what names the object. False: declined.
    virtual bool Command(const Tokens& tokens);
    virtual void Tick() {
        if (isSubscribed_) Poll();
    }
    virtual std::string Print() { return ""; }  // its lines
    void Subscribe() { isSubscribed_ = true; }

    // Between BEGIN and EXE or END, settings are held back.
    void BatchBegin();
    void BatchEnd();
    void BatchExecute();

protected:
    // Whether only a client that may write can set its values.
    virtual bool NeedsLogin() const { return true; }
    virtual bool HandleWhole(const Tokens& /*tokens*/) { return false; }
    virtual void Poll() {}  // sends what has changed
    virtual bool SetValue(const Attribute& /*attribute*/) { return false; }
    void SendPrint() { client_.Send(Print()); }

    SxRPClient& client_;
    const int number_;  // on the wire, from 1

private:
    bool Apply(const Tokens& tokens);

    bool isSubscribed_ = false, isInBatch_ = false;
    std::vector<Tokens> queue_;
};

// An object that sends its lines again whenever they read differently.
class CSxRP_CmdWatched : public CSxRP_CmdBase {
public:
    using CSxRP_CmdBase::CSxRP_CmdBase;
    std::string Print() final { return lastSent_ = Describe(); }

protected:
    virtual std::string Describe() const = 0;

private:
    void Poll() final {
        if (Describe() != lastSent_) SendPrint();
    }

    std::string lastSent_;
};

}  // namespace aoip
