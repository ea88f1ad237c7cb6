#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "aoip/wire/StreamAddress.h"
#include "aoip/wire/SxLog.h"
#include "platform/net/StreamOptions.h"
#include "platform/threads/Event.h"

namespace aoip {

// A connection of the routing protocol, at either end. It never blocks and sends without delay. Unlike
// CAsyncTcpConnection it reads one piece at a time, so that a script which sends its lines and shuts its side at once
// is still answered. For the thread that waits on the event.
class CTextLink {
public:
    static constexpr size_t kLongestQueue = 256 * 1024;  // a peer that lets more pile up is cut off

    explicit CTextLink(platform::CEvent& wake) : wake_(wake) {}
    ~CTextLink() { Close(); }

    void Connect(Endpoint peer);
    void Adopt(platform::CSocket socket);
    void Close();

    bool FinishConnecting();  // true once, when the peer has taken the call; gives up after a few seconds
    void Send(std::string_view text);
    std::string_view Receive();  // valid until the next call; also sends on what had to wait

    bool IsOpen() const { return socket_.IsOpen(); }
    bool IsConnected() const { return IsOpen() && !isConnecting_; }
    bool HasPeerSpoken() const { return platform::HasPeerSpoken(socket_); }
    int GetError() const { return error_; }  // why it has closed; 0: the peer's wish

private:
    void Fail(int error);
    void Flush();
    void Watch(unsigned interest);

    platform::CEvent& wake_;
    platform::CSocket socket_;
    unsigned interest_ = 0;
    bool isConnecting_ = false;
    TickMs connectTick_ = 0;
    int error_ = 0;
    std::vector<uint8_t> queue_;
    std::string received_;
};

}  // namespace aoip
