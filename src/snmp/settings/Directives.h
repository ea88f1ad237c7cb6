#pragma once

#include <string>
#include <string_view>
#include <vector>

// The lines that the engine puts into snmpd's settings. Other directives there can run programs, so no text of an
// operator gets in unchecked.
namespace snmp {

inline constexpr char kDisabledDirective[] = "#snmp_disabled_by_user";
inline constexpr int kLongestText = 255, kLongestWord = 64;  // location and contact; community and address

struct TrapSink {
    std::string address, community;
};

struct AgentSettings {
    bool isEnabled = false;
    std::string location, contact;
    std::vector<std::string> readOnly, readWrite;  // communities
    std::vector<TrapSink> sinksV1, sinksV2;
};

// The empty text passes each of them.
bool IsPlainText(std::string_view text);
bool IsCommunity(std::string_view word);
bool IsSinkAddress(std::string_view word);  // a name or an IPv4 address, with or without ":port"

// A setting that is empty gets no line. Neither does one that fails its check; its directive is added to `refused`.
// The communities reach our objects and the system group, and nothing else of the machine.
std::vector<std::string> MakeDirectives(const AgentSettings& settings, std::vector<std::string>& refused);

bool IsOwnDirective(const std::string& line);                       // MakeDirectives could have made it
std::string JoinDirectives(const std::vector<std::string>& lines);  // as they stand in the file

}  // namespace snmp
