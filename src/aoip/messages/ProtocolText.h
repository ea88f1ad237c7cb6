#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/net/AddressTexts.h"  // kLocalhost, whom the protocol trusts more

// Lines of the routing protocol, for the server and for its clients:
//
//     SRC 1 PSNM:"Studio A" RTPE:1 RTPA:"239.192.0.21:5006"

namespace aoip {

inline constexpr uint16_t kRoutingPort = 93;

using Tokens = std::vector<std::string>;

// At blanks outside quotes; two blanks give an empty token.
Tokens SplitTokens(std::string_view text, bool unquote);

struct Attribute {
    std::string key;  // upper case
    std::string value;
};
std::optional<Attribute> SplitAttribute(std::string_view token);  // none unless one colon stands outside quotes

// The value behind a key and its ":", "=" or blank, anywhere outside quotes.
std::optional<std::string> FindValue(std::string_view line, std::string_view key);
int FindNumber(std::string_view line, std::string_view key, int whenMissing);

// The interface that an "IP" or "SET" line tells; 0 when it tells that there is none.
std::optional<uint32_t> FindInterfaceAddress(std::string_view line);

int ReadInteger(std::string_view text);  // from its start, with a sign; 0 without digits

// Texts of operators and peers, made fit to stand in a line, and between quotes there.
std::string WithoutControls(std::string text);
std::string Quotable(std::string text);
inline constexpr char kAcuteAccent = '\xB4';  // stands in for quotes

// Cuts a stream into lines.
class CLineBuffer {
public:
    CLineBuffer(const char* lineEnds, size_t longestLine) : lineEnds_(lineEnds), longestLine_(longestLine) {}

    void Append(std::string_view bytes) { pending_ += bytes; }
    void Clear() { pending_.clear(); }
    std::optional<std::string> TakeLine();  // without its end
    bool IsOverlong() const;                // the next line is; nothing more can be taken

private:
    const char* const lineEnds_;
    const size_t longestLine_;
    std::string pending_;
};

}  // namespace aoip
