#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Web pages, links and playlists make programs of people whom we trust call our ports, and say there what a stranger
// likes, whole lines included. But these programs begin as their own protocols do. So a listener goes on only with what
// begins as its own protocol does, and how that is stands in ProtocolCheck.cpp, in a line for each.
struct WireProtocol {
    enum class Kind {
        // Over TCP, neither begins as TLS or with a request of another protocol.
        Text,      // a zero only behind text, which it ends
        Frames,    // anything, since it skips to the next frame
        Messages,  // of a connection, the first one bears one of the marks
    };

    const char* name;  // for the log
    Kind kind;
    size_t markAt = 0, markBytes = 0;
    std::string_view marks = {};
};

extern const WireProtocol kScriptCommands, kUecpText, kUecpFrames, kFtp, kRoutingProtocol;
extern const WireProtocol kRemoteControl, kEngineCalls, kKwl, kSnmpAgents;
// Datagrams of audio, clocks and advertisements have a mark each, for which their readers ask. Log consoles act on
// nothing that is said to them.

// One for each connection.
class CProtocolCheck {
public:
    CProtocolCheck(const WireProtocol& protocol, uint32_t peer) : protocol_(&protocol), peer_(peer) {}

    // The next bytes, cut anywhere. False, and a line in the log: act on none of them, and end the connection.
    [[nodiscard]] bool Admit(std::span<const uint8_t> bytes);
    [[nodiscard]] bool Admit(std::string_view text);
    bool IsSure() const { return hasBegun_; }  // false while what came may still be the beginning of something else

private:
    enum class Verdict { Open, Own, Foreign };
    Verdict JudgeLine() const;
    Verdict JudgeMark() const;
    bool IsOwn(std::string_view text);

    const WireProtocol* protocol_;
    uint32_t peer_;
    std::string beginning_;  // until it tells
    char last_ = '\1';       // of a text. At first a control byte, since no text begins with a zero
    bool hasBegun_ = false;
};

// The same for a datagram: what it says, which is nothing when it is foreign. A text ends at a zero, since the rest of
// the sender's buffer may lie behind it.
std::span<const uint8_t> AdmitDatagram(const WireProtocol& protocol, uint32_t sender, std::span<const uint8_t> bytes);
