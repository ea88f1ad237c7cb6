#pragma once

#include <functional>
#include <string>
#include <vector>

#include "aoip/messages/TaggedMessage.h"
#include "aoip/wire/StreamAddress.h"
#include "aoip/wire/SxLog.h"

class CTcpConsole;

// What the network's daemons have in common. Each is run by one thread, and shares nothing.

namespace aoip {

using Arguments = std::vector<std::string>;  // a command line, with the program's name
using SendMessage = std::function<void(const CTaggedWriter& message, Endpoint to)>;

inline constexpr int kDatagramsPerPass = 64;  // a flood leaves time for the rest of a daemon's work

class CDaemonConsole {
public:
    explicit CDaemonConsole(CTcpConsole& console) : console_(console) {}
    void SetFile(std::string path) { file_ = std::move(path); }  // it gets the texts instead

    void Print(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Alert(const char* format, ...) __attribute__((format(printf, 2, 3)));  // also into the debug output

private:
    void Write(const std::string& text);

    CTcpConsole& console_;
    std::string file_;
};

std::string TimeText();  // local, with milliseconds

// A moment at most 24 days away.
class CDeadline {
public:
    void Set(int fromNowMs) { tick_ = platform::TickCount() + fromNowMs; }
    int GetRemainingMs() const { return static_cast<int32_t>(tick_ - platform::TickCount()); }
    bool HasPassed() const { return GetRemainingMs() <= 0; }

private:
    TickMs tick_ = platform::TickCount();
};

// Lets something happen at once the first time, and then no more often than every so many milliseconds.
class CSpacing {
public:
    explicit CSpacing(TickMs intervalMs) : intervalMs_(intervalMs) {}
    bool Take() {
        const TickMs now = platform::TickCount();
        if (last_ && now - *last_ < intervalMs_) return false;
        last_ = now;
        return true;
    }

private:
    const TickMs intervalMs_;
    std::optional<TickMs> last_;
};

// Numbers the datagrams of one socket.
class CDatagramSender {
public:
    // The socket's error, 0 when it has left.
    int Send(platform::CSocket& socket, const CTaggedWriter& message, Endpoint to, int copies = 1);

private:
    uint32_t sequence_ = platform::TickCount();
};

}  // namespace aoip
