#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/net/Socket.h"

// The client's end of an encrypted connection over a non-blocking socket. The server must show a certificate for the
// host that the system's certificate store trusts.
class CTlsSession {
public:
    enum class Result { Done, Pending, Failed };

    explicit CTlsSession(const std::string& host);
    ~CTlsSession();

    Result Handshake(platform::CSocket& socket);  // again until it is done; the socket must outlive the session
    bool IsStarted() const { return isStarted_; }
    unsigned GetInterest() const;  // what the handshake waits for (SocketInterest)
    const char* GetErrorText() const { return errorText_; }

    // As those of a socket.
    int Send(std::span<const uint8_t> data);
    int Receive(std::span<uint8_t> buffer);
    bool WouldBlock() const { return wouldBlock_; }

private:
    struct Ssl;
    int Finish(int result);

    std::unique_ptr<Ssl> ssl_;
    const std::string host_;
    bool isStarted_ = false;
    bool wouldBlock_ = false;
    const char* errorText_ = "";
};
