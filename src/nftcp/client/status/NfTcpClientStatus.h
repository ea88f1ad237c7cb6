#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nftcp/client/NfTcpClientCallback.h"

enum class NfTcpLinkState { NotStarted, Connecting, Handshaking, Connected, Failed, Listening };  // Failed: or closed
enum class NfTcpLinkError { None = 0, Protocol = 3, NoConnection, ClientTooOld, AccessDenied, Timeout };

// How a client's link stands, why it failed, and the lines that tell its owner. Any thread.
class CNfTcpClientStatus {
public:
    enum class Line { Progress, ReceiveRate };  // those that are rewritten in place

    explicit CNfTcpClientStatus(CNfTcpClient& client) : client_(client) {}

    void SetCallback(CNfTcpClient_callback* callback) { callback_ = callback ? callback : &nobody_; }
    CNfTcpClient_callback& GetCallback() { return *callback_; }

    void Begin(NfTcpLinkState state);  // of a new connection
    NfTcpLinkState GetState() const { return state_; }
    bool Advance(NfTcpLinkState from, NfTcpLinkState to) { return state_.compare_exchange_strong(from, to); }
    NfTcpLinkState End() { return state_.exchange(NfTcpLinkState::Failed); }  // gives the state before

    // Every failure is reported; the first one of a connection is kept.
    void Fail(NfTcpLinkError error, const std::string& text);
    NfTcpLinkError GetError() const;
    std::string GetErrorText() const;

    void Report(const std::string& text) { Send({.text = text}); }
    void UpdateStatusLine(Line line, const std::string& text);
    bool HasLine(Line line) const { return lines_[static_cast<int>(line)] >= 0; }

private:
    int Send(const CNfTcpStatusReport& report);

    CNfTcpClient& client_;
    CNfTcpClient_callback nobody_;
    std::atomic<CNfTcpClient_callback*> callback_{&nobody_};
    std::atomic<NfTcpLinkState> state_{NfTcpLinkState::NotStarted};

    mutable std::mutex errorLock_;
    NfTcpLinkError error_ = NfTcpLinkError::None;
    std::string errorText_;

    CSimpleMutex reportLock_{"CNfTcpClient::mutexStatus"};  // the owner gets one report at a time
    std::atomic<int> lines_[2] = {-1, -1};
};
