#include "nfcommonlib/net/ProtocolCheck.h"

#include <algorithm>
#include <array>
#include <utility>

#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

using namespace std::string_view_literals;
using Kind = WireProtocol::Kind;

constinit const WireProtocol kScriptCommands{"UDP command port", Kind::Text};
constinit const WireProtocol kUecpText{"UECP", Kind::Text};
constinit const WireProtocol kUecpFrames{"UECP", Kind::Frames};
constinit const WireProtocol kFtp{"FTP", Kind::Text};
constinit const WireProtocol kRoutingProtocol{"Routing protocol", Kind::Text};
// Packages begin with their length and type: a handshake request, with or without compression.
constinit const WireProtocol kRemoteControl{"Remote control", Kind::Messages, 1, 1, "\xAA\xAB"};
// To a GUI that listens: a challenge, or the refusal of an old client.
constinit const WireProtocol kEngineCalls{"Listen mode", Kind::Messages, 0, 2, "\x08\x55\x04\x67"};
// The types 73001 to 73004 and 73007, behind the length.
constinit const WireProtocol kKwl{"KWL", Kind::Messages, 4, 4,
                                  "\x29\x1D\1\0\x2A\x1D\1\0\x2B\x1D\1\0\x2C\x1D\1\0\x2F\x1D\1\0"sv};
constinit const WireProtocol kSnmpAgents{"SNMP link", Kind::Messages};  // they only listen

namespace {

constexpr std::string_view kMethodCharacters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789!#$%&'*+-.^_`|~";

// C programs send the zero behind their texts, and telnet one behind a CR. Other protocols have it among control bytes.
bool HasForeignZero(char before, std::string_view text) {
    const auto isControl = [](char c) { return c > '\0' && c < ' ' && c != '\r' && c != '\n'; };
    for (const char c : text) {
        const char previous = std::exchange(before, c);
        if ((previous == '\0' && isControl(c)) || (c == '\0' && isControl(previous))) return true;
    }
    return false;
}

void Report(const WireProtocol& protocol, uint32_t peer) {
    static CNeverDestroyed<CEventWarnings> warnings;
    warnings.Get().Warn("%s: %s speaks another protocol, and is not heard. A web page or a playlist may have sent it.",
                        protocol.name, FormatIpAddress(peer).c_str());
}

std::string_view TextOf(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

// A request is "GET /address HTTP/1.1". A page that the browser believes to come from our own port chooses the first
// word, but has no line breaks. Players pass on those in an address: "CONNECT x" may stand before whole lines of ours.
CProtocolCheck::Verdict CProtocolCheck::JudgeLine() const {
    constexpr size_t kLongestWord = 4096;  // some send signs of life without a line end
    constexpr size_t kLongestOwnText = 512;
    constexpr std::string_view kTlsRecord = "\x16\x03";
    constexpr std::array kMethods = {"ANNOUNCE"sv, "CONNECT"sv, "DESCRIBE"sv, "GET"sv,
                                     "HEAD"sv,     "OPTIONS"sv, "POST"sv,     "PUT"sv};
    const std::string_view text = beginning_;
    if (text.starts_with('/')) return Verdict::Foreign;
    if (kTlsRecord.starts_with(text.substr(0, kTlsRecord.size())))
        return text.size() < kTlsRecord.size() ? Verdict::Open : Verdict::Foreign;

    const size_t wordEnd = text.find_first_not_of(kMethodCharacters);
    if (wordEnd == text.npos) return text.size() > kLongestWord ? Verdict::Foreign : Verdict::Open;
    if (wordEnd == 0 || text[wordEnd] != ' ') return Verdict::Own;
    if (std::ranges::count(kMethods, text.substr(0, wordEnd)) != 0) return Verdict::Foreign;
    const std::string_view rest = text.substr(wordEnd + 1), line = rest.substr(0, rest.find_first_of("\r\n\0"sv));
    if (rest.empty()) return Verdict::Open;
    if (line.size() == rest.size() && rest.starts_with('/')) {  // its end tells; but an address can outgrow any buffer
        return rest.size() > kLongestOwnText ? Verdict::Foreign : Verdict::Open;
    }
    const bool isRequest = line.find(" HTTP/") != line.npos || line.find(" RTSP/") != line.npos;
    return isRequest ? Verdict::Foreign : Verdict::Own;
}

CProtocolCheck::Verdict CProtocolCheck::JudgeMark() const {
    const auto& [name, kind, markAt, markBytes, marks] = *protocol_;
    if (!marks.empty() && beginning_.size() <= markAt) return Verdict::Open;
    for (size_t i = 0; i < marks.size(); i += markBytes) {
        const std::string_view found = std::string_view(beginning_).substr(markAt, markBytes);
        if (marks.substr(i, markBytes).starts_with(found))
            return found.size() < markBytes ? Verdict::Open : Verdict::Own;
    }
    return Verdict::Foreign;
}

bool CProtocolCheck::IsOwn(std::string_view text) {
    if (text.empty()) return true;
    if (protocol_->kind == Kind::Text) {
        if (HasForeignZero(last_, text)) return false;
        last_ = text.back();
    }
    if (hasBegun_) return true;
    beginning_ += text;
    const Verdict verdict = protocol_->kind == Kind::Messages ? JudgeMark() : JudgeLine();
    hasBegun_ = verdict == Verdict::Own;
    if (hasBegun_) beginning_ = {};
    return verdict != Verdict::Foreign;
}

bool CProtocolCheck::Admit(std::string_view text) {
    const bool isOwn = IsOwn(text);
    if (!isOwn) Report(*protocol_, peer_);
    return isOwn;
}

bool CProtocolCheck::Admit(std::span<const uint8_t> bytes) {
    return Admit(TextOf(bytes));
}

std::span<const uint8_t> AdmitDatagram(const WireProtocol& protocol, uint32_t sender, std::span<const uint8_t> bytes) {
    const std::string_view text = TextOf(bytes);
    const size_t end = protocol.kind == Kind::Text ? text.find('\0') : text.npos;
    if (end == text.npos) return bytes;
    if (end > 0 && !HasForeignZero(text.front(), text.substr(0, end + 2))) return bytes.first(end);
    Report(protocol, sender);
    return {};
}
