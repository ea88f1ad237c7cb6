#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "nfcommonlib/net/ProtocolCheck.h"
#include "platform/net/Socket.h"

class CSimpleThread;

namespace quayserve {

// How a connection's thread waits: in short steps, so that it notices a stop.
struct FtpPatience {
    // Asks until the answer is yes; the question may take as long as it is told. False after the time, or at a stop.
    template <class IsReady>
    bool Await(int64_t limitMs, IsReady isReady) const {
        for (; limitMs > 0 && IsRunning(); limitMs -= stepMs) {
            if (isReady(stepMs)) return true;
        }
        return false;
    }
    bool IsRunning() const;

    CSimpleThread& thread;
    uint32_t stepMs;
    int64_t connectMs, silenceMs;
};

// A control or data connection, none of whose operations waits for ever.
class CFtpStream {
public:
    CFtpStream(platform::CSocket socket, const FtpPatience& patience);

    [[nodiscard]] bool Send(std::span<const uint8_t> bytes);
    [[nodiscard]] bool Send(std::string_view text);
    int Receive(std::span<uint8_t> buffer);  // 0 when the peer has finished, -1 after a failure

    void CheckLines(const CProtocolCheck& check) { check_ = check; }  // what is refused ends the connection
    // Without its line end. One that is too long comes cut to one character more than is allowed. None after the time,
    // which may be 0, and when the connection has ended.
    std::optional<std::string> ReadLine(int64_t limitMs);
    std::optional<std::string> TakeLine();  // of what has arrived, without looking for more
    // Whether the client has sent ABOR, which is taken out of what has arrived; other lines stay. Does not wait.
    bool TakeAbort();
    bool HasEnded() const { return hasEnded_; }

    const platform::CSocket& GetSocket() const { return socket_; }
    // Ends a wait for the peer early; sending or receiving has then failed. Asked once a step.
    void SetInterrupt(std::function<bool()> isInterrupted) { isInterrupted_ = std::move(isInterrupted); }

private:
    template <class IsReady>
    bool AwaitPeer(IsReady isReady) const;
    void ReceiveText();

    platform::CSocket socket_;
    const FtpPatience& patience_;
    std::function<bool()> isInterrupted_;
    std::optional<CProtocolCheck> check_;
    std::string received_;
    bool hasEnded_ = false;
};

}  // namespace quayserve
