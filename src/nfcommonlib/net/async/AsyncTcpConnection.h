#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "platform/net/Socket.h"

class CAsyncDns;
class CTlsSession;

namespace platform {
class CEvent;
}

// A TCP connection that never blocks and has no thread: its user calls Run again and again, and each time it resolves,
// connects, sends and receives as far as it goes. For one polling thread.
class CAsyncTcpConnection {
public:
    enum class State { Error, None, Resolving, Connecting, Connected, Closing, Closed };

    struct RingSizes {
        int sendBytes;
        int receiveBytes;
    };

    explicit CAsyncTcpConnection(RingSizes sizes, std::shared_ptr<CAsyncDns> resolver = nullptr);
    ~CAsyncTcpConnection();
    CAsyncTcpConnection(const CAsyncTcpConnection&) = delete;
    CAsyncTcpConnection& operator=(const CAsyncTcpConnection&) = delete;

    void SetThrottle(bool on) { throttle_ = on; }                      // on unless changed
    void SetBindAddress(uint32_t address) { bindAddress_ = address; }  // to connect from, host order; 0 is any
    void SetTls(bool on) { useTls_ = on; }                             // for the next Connect
    // For an address that somebody on another machine has named: it must not lead back here, by whatever name.
    void SetRefusesThisMachine(bool on) { refusesThisMachine_ = on; }
    // The event is set, or stays ready, whenever Run has something to do. It must outlive the connection.
    void SetWakeEvent(platform::CEvent* event);

    void Connect(const std::string& host, int port);
    void Attach(platform::CSocket socket, platform::NetAddress peer);

    struct Traffic {
        int sent = 0;
        int received = 0;
    };
    // One step; -1 sets no limit.
    Traffic Run(int maxSend = -1, int maxReceive = -1);

    // Without force a connected one first sends what waits. What was received can still be read after the peer closed.
    void Close(bool force);

    // All or nothing.
    [[nodiscard]] bool Send(std::span<const uint8_t> data);
    [[nodiscard]] bool SendString(std::string_view text);

    int Peek(std::span<uint8_t> buffer);
    int Receive(std::span<uint8_t> buffer);
    int GetAvailable() const { return receiveRing_.GetUsed(); }
    bool IsReceiveFull() const { return receiveRing_.GetFree() == 0; }

    // Takes a line without its end (CR, LF, or both in either order). False when the characters or the received bytes
    // ran out first; what was taken stands in the line then, too.
    bool ReceiveLine(std::string& line, int maxCharacters);
    int CountLines();

    State GetState() const { return state_; }
    const char* GetErrorText() const { return errorText_; }
    // Of the system, for the last failure; also for a connection that was closed otherwise than by an orderly end.
    int GetErrorNumber() const { return errorNumber_; }
    platform::NetAddress GetRemoteAddress() const { return remote_; }

    // Hands the socket over, blocking again. What is in the rings is lost.
    platform::CSocket TakeSocket();

    // --- Idle: no program switches these on ---
    int GetSendFree() const { return sendRing_.GetFree(); }

private:
    void Fail(const char* text, int number);
    void CloseSocket();
    void Reset();
    void Resolve();
    void BeginConnect();
    void ContinueConnect();
    void ContinueTls();
    int SendWaiting(int limit);
    int ReceiveWaiting(int limit);
    int SocketSend(std::span<const uint8_t> data);
    int SocketReceive(std::span<uint8_t> buffer);
    void UpdateWakeEvent();

    platform::CSocket socket_;
    platform::NetAddress remote_;
    std::string host_;
    uint32_t bindAddress_ = 0;
    CFifo sendRing_;
    CFifo receiveRing_;
    std::shared_ptr<CAsyncDns> resolver_;
    std::unique_ptr<CTlsSession> tls_;
    State state_ = State::None;
    const char* errorText_ = "";
    int errorNumber_ = 0;
    bool throttle_ = true;
    bool useTls_ = false;
    bool refusesThisMachine_ = false;
    uint8_t halfLineEnd_ = 0;  // ended the last line with nothing behind it yet; its other half may still arrive
    platform::CEvent* wakeEvent_ = nullptr;
    unsigned attachedInterest_ = 0;  // what the socket wakes the event for
};

// --- Idle: no program switches these on ---

const char* ConnectionStateName(CAsyncTcpConnection::State state);  // "STATE_CONNECTED", for logs
