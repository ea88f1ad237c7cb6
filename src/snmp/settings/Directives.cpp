#include "snmp/settings/Directives.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

namespace snmp {
namespace {

constexpr const char* kViews[] = {"view corvex included .1.3.6.1.2.1.1", "view corvex included ." SNMP_ROOT_OID};
constexpr char kAccess[] = " default -V corvex";  // from any address that snmpd listens to
constexpr char kLastDirective[] = "authtrapenable 1";

// A word that begins with "-" would be an option.
bool IsWord(std::string_view word, std::string_view signs) {
    const auto isAllowed = [signs](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || IsDigit(c) || signs.find(c) != signs.npos;
    };
    return word.size() <= kLongestWord && !word.starts_with('-') && std::ranges::all_of(word, isAllowed);
}

// What stands before and behind the first such character.
std::pair<std::string_view, std::string_view> SplitAt(std::string_view text, char separator) {
    const size_t at = text.find(separator);
    return {text.substr(0, at), at == text.npos ? "" : text.substr(at + 1)};
}

// For these two names without a port snmpd sends from port 162 itself, which it may not once it has given up root.
std::string WithPortIfLocal(const std::string& address) {
    return address == "127.0.0.1" || address == "localhost" ? address + ":162" : address;
}

}  // namespace

bool IsPlainText(std::string_view text) {
    return text.size() <= kLongestText &&
           std::ranges::none_of(text, [](unsigned char c) { return c < ' ' || c == 0x7F; });
}

bool IsCommunity(std::string_view word) {
    return IsWord(word, "._-@!$%&*+=?^~");
}

bool IsSinkAddress(std::string_view word) {
    const auto [host, port] = SplitAt(word, ':');
    return word.size() <= kLongestWord && IsWord(host, "._-") && std::ranges::all_of(port, IsDigit);
}

std::vector<std::string> MakeDirectives(const AgentSettings& settings, std::vector<std::string>& refused) {
    if (!settings.isEnabled) return {kDisabledDirective};
    std::vector<std::string> lines;
    const auto add = [&](const std::string& directive, const std::string& value, bool isValid,
                         const std::string& rest) {
        if (TrimmedCopy(value).empty()) return;
        isValid ? lines.push_back(directive + " " + TrimmedCopy(value) + rest) : refused.push_back(directive);
    };
    const auto addSink = [&](const char* directive, const TrapSink& sink) {
        add(directive, WithPortIfLocal(sink.address), IsSinkAddress(sink.address) && IsCommunity(sink.community),
            sink.community.empty() ? "" : " " + sink.community);
    };
    add("syslocation", settings.location, IsPlainText(settings.location), "");
    add("syscontact", settings.contact, IsPlainText(settings.contact), "");
    lines.insert(lines.end(), std::begin(kViews), std::end(kViews));
    for (const std::string& word : settings.readOnly) add("rocommunity", word, IsCommunity(word), kAccess);
    for (const std::string& word : settings.readWrite) add("rwcommunity", word, IsCommunity(word), kAccess);
    for (const TrapSink& sink : settings.sinksV1) addSink("trapsink", sink);
    for (const TrapSink& sink : settings.sinksV2) addSink("trap2sink", sink);
    lines.push_back(kLastDirective);
    return lines;
}

bool IsOwnDirective(const std::string& line) {
    const auto [directive, arguments] = SplitAt(line, ' ');
    const auto [first, rest] = SplitAt(arguments, ' ');
    if (first.empty()) return line == kDisabledDirective;
    if (directive == "syslocation" || directive == "syscontact") return IsPlainText(arguments);
    if (directive == "rocommunity" || directive == "rwcommunity") {
        return IsCommunity(first) && arguments.substr(first.size()) == kAccess;
    }
    if (directive == "trapsink" || directive == "trap2sink") return IsSinkAddress(first) && IsCommunity(rest);
    return line == kLastDirective || std::ranges::find(kViews, line) != std::end(kViews);
}

std::string JoinDirectives(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}

}  // namespace snmp
