#include "quayserve/QuayserveConfig.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/VirtualPaths.h"

namespace quayserve {
namespace {

using Arguments = std::span<const std::string>;
using Error = std::optional<std::string>;

constexpr std::string_view kBlanks = " \t";
constexpr uint32_t kLoopback = 0x7F000001;
constexpr std::string_view kEscapeLetters = "nrt", kEscaped = "\n\r\t";

int ToInt(const std::string& text) {
    return static_cast<int>(std::clamp(std::strtoll(text.c_str(), nullptr, 10), -2000000000LL, 2000000000LL));
}

class CDirectiveParser {
public:
    explicit CDirectiveParser(const FtpLogFunction& log) : log_(log) {}

    std::optional<FtpSettings> Parse(const std::vector<std::string>& lines);

private:
    enum class Place { Anywhere, InBlock, OutsideBlock };
    struct Directive {
        std::string name;  // as errors write it
        Place place;
        size_t count;
        Error (CDirectiveParser::*run)(Arguments);
        bool takesMore = false;
    };

    Error ParseLine(std::string_view line);
    Error Run(const Directive& directive, Arguments arguments);
    void LogError(const std::string& error) const { log_(FormatString("Error on line %u: ", lineNumber_) + error); }
    std::string Unknown(const std::string& argument, const char* which = "") const {
        return name_ + " directive does not recognize " + which + "argument " + Quoted(argument) + ".";
    }
    Error SetNonZero(int& number, const std::string& argument, const char* which = "") const {
        return (number = ToInt(argument)) != 0 ? Error() : Unknown(argument, which);
    }
    Error CheckVirtualPath(const std::string& path) const;

    Error BindInterface(Arguments arguments);
    Error BindPort(Arguments arguments);
    Error PasvPort(Arguments arguments);
    Error MaxConnections(Arguments arguments);
    Error CommandTimeout(Arguments arguments) { return SetNonZero(settings_.commandTimeoutSeconds, arguments[0]); }
    Error ConnectTimeout(Arguments arguments) { return SetNonZero(settings_.connectTimeoutSeconds, arguments[0]); }
    Error LookupHosts(Arguments arguments);
    Error BeginUser(Arguments arguments);
    Error EndUser(Arguments);
    Error Password(Arguments arguments);
    Error Mount(Arguments arguments);
    Error AllowOrDeny(Arguments arguments);

    const FtpLogFunction& log_;
    FtpSettings settings_;
    unsigned lineNumber_ = 1;
    std::string name_;          // of the directive that runs
    CFtpUser* user_ = nullptr;  // whose block is open
};

std::optional<FtpSettings> CDirectiveParser::Parse(const std::vector<std::string>& lines) {
    for (const std::string& line : lines) {
        if (const Error error = ParseLine(line)) {
            LogError(*error);
            log_("Failed parsing configuration script.");
            return std::nullopt;
        }
        ++lineNumber_;
    }
    if (user_) {
        LogError("Premature end of script encountered: unterminated User block.");
        return std::nullopt;
    }
    log_("Configuration script parsed successfully.");
    return std::move(settings_);
}

Error CDirectiveParser::ParseLine(std::string_view line) {
    using P = CDirectiveParser;
    static const Directive kDirectives[] = {
        {"BindInterface", Place::Anywhere, 1, &P::BindInterface},
        {"BindPort", Place::Anywhere, 1, &P::BindPort},
        {"PasvPort", Place::Anywhere, 2, &P::PasvPort},
        {"MaxConnections", Place::Anywhere, 1, &P::MaxConnections},
        {"CommandTimeout", Place::Anywhere, 1, &P::CommandTimeout},
        {"ConnectTimeout", Place::Anywhere, 1, &P::ConnectTimeout},
        {"LookupHosts", Place::Anywhere, 1, &P::LookupHosts},
        {"<User>", Place::OutsideBlock, 1, &P::BeginUser},
        {"</User>", Place::InBlock, 0, &P::EndUser},
        {"Password", Place::InBlock, 1, &P::Password},
        {"Mount", Place::InBlock, 2, &P::Mount},
        {"Allow", Place::InBlock, 2, &P::AllowOrDeny, true},
        {"Deny", Place::InBlock, 2, &P::AllowOrDeny, true},
    };
    if (line.size() > kMaxLineLength) return "Line is too long to parse.";
    line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
    if (line.empty() || line.front() == '#') return {};
    if (line.front() == '<') {
        const size_t end = line.find('>');
        if (end == line.npos) return "Syntax error. Expected '>' before end of line.";
        if (line.find_first_not_of(kBlanks, end + 1) != line.npos)
            return "Syntax error. Expected end of line after '>'.";
        line = line.substr(1, end - 1);
    }
    const std::vector<std::string> words = SplitDirectiveArgs(line);
    const std::string name = words.empty() ? "" : words.front();
    for (const Directive& directive : kDirectives) {
        if (EqualNoCase(directive.name, name) || EqualNoCase(directive.name, "<" + name + ">")) {
            return Run(directive, Arguments(words).subspan(1));
        }
    }
    return "Directive " + Quoted(name) + " not recognized.";
}

Error CDirectiveParser::Run(const Directive& directive, Arguments arguments) {
    name_ = directive.name;
    if (directive.place == Place::InBlock && !user_) return name_ + " directive invalid outside of User block.";
    if (directive.place == Place::OutsideBlock && user_) return name_ + " directive invalid inside User block.";
    if (directive.takesMore ? arguments.size() >= directive.count : arguments.size() == directive.count) {
        return (this->*directive.run)(arguments);
    }
    if (directive.count == 0) return name_ + " directive should not have any arguments.";
    return name_ + FormatString(" directive should have %s %zu argument%s.",
                                directive.takesMore ? "at least" : "exactly", directive.count,
                                directive.count > 1 ? "s" : "");
}

Error CDirectiveParser::BindInterface(Arguments arguments) {
    const std::string word = ToUpperString(arguments[0]);
    uint32_t& ip = settings_.bindAddress.ip;
    if (word == "LAN" || word == "WAN") {
        const std::vector<uint32_t> own = platform::ResolveHost(platform::HostName());
        const auto found =
            std::ranges::find(own, word == "LAN" ? AddressClass::Lan : AddressClass::Wan, ClassifyAddress);
        if (found == own.end()) return "BindInterface directive could not find a " + word + " interface.";
        ip = *found;
    } else if (word == "ALL" || word == "0.0.0.0") {
        ip = 0;
    } else {
        uint32_t mask = 0;
        ip = ParseIpAddressMask(word == "LOCAL" ? "127.0.0.1" : word, &mask);
        if (ip == 0 || ip == UINT32_MAX || mask != UINT32_MAX) return Unknown(arguments[0]);
    }
    return {};
}

Error CDirectiveParser::BindPort(Arguments arguments) {
    settings_.bindAddress.port = static_cast<uint16_t>(ToInt(arguments[0]));
    return settings_.bindAddress.port != 0 ? Error() : Unknown(arguments[0]);
}

Error CDirectiveParser::PasvPort(Arguments arguments) {
    const Error error = SetNonZero(settings_.firstPassivePort, arguments[0], "first ");
    return error ? error : SetNonZero(settings_.lastPassivePort, arguments[1], "second ");
}

Error CDirectiveParser::MaxConnections(Arguments arguments) {
    settings_.maxLogins = FtpSettings::kNoLimit;
    return EqualNoCase(arguments[0], "Off") ? Error() : SetNonZero(settings_.maxLogins, arguments[0]);
}

Error CDirectiveParser::LookupHosts(Arguments arguments) {
    settings_.looksUpHosts = EqualNoCase(arguments[0], "On");
    return settings_.looksUpHosts || EqualNoCase(arguments[0], "Off") ? Error() : Unknown(arguments[0]);
}

Error CDirectiveParser::BeginUser(Arguments arguments) {
    if (arguments[0].size() > kMaxNameLength) return "Argument to User directive must be less than 32 characters long.";
    user_ = settings_.users.AddUser(arguments[0]);
    return user_ ? Error() : "User " + Quoted(arguments[0]) + " already defined.";
}

Error CDirectiveParser::EndUser(Arguments) {
    user_ = nullptr;
    return {};
}

Error CDirectiveParser::Password(Arguments arguments) {
    if (arguments[0].size() > kMaxNameLength) {
        return "Argument to Password directive must be less than 32 characters long.";
    }
    user_->password = arguments[0];
    return {};
}

Error CDirectiveParser::CheckVirtualPath(const std::string& path) const {
    if (path.starts_with('/')) return {};
    return name_ + " directive cannot parse invalid virtual path " + Quoted(path) +
           ". Virtual paths must begin with a slash.";
}

Error CDirectiveParser::Mount(Arguments arguments) {
    const std::string path = NormalizePath(arguments[0]);
    if (Error error = CheckVirtualPath(path)) return error;
    std::string folder = BackslashesToSlashes(arguments[1]);
    if (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    if (!platform::FolderExists(folder)) LogError("Mount directive cannot find local path " + Quoted(folder) + ".");
    AddMount(user_->mounts, path, folder);
    return {};
}

Error CDirectiveParser::AllowOrDeny(Arguments arguments) {
    constexpr std::pair<const char*, Permission> kWords[] = {{"Read", Permission::Read},
                                                             {"Write", Permission::Write},
                                                             {"List", Permission::List},
                                                             {"Admin", Permission::Admin}};
    const std::string path = NormalizePath(arguments[0]);
    if (Error error = CheckVirtualPath(path)) return error;
    for (const std::string& argument : arguments.subspan(1)) {
        bool isKnown = false;
        for (const auto& [word, permission] : kWords) {
            if (!EqualNoCase(argument, word) && !EqualNoCase(argument, "All")) continue;
            SetPermission(user_->permissions, path, permission, name_ == "Allow");
            isKnown = true;
        }
        if (!isKnown) return Unknown(argument);
    }
    return {};
}

}  // namespace

CFtpUser* CFtpUserTable::AddUser(const std::string& name) {
    const auto [entry, isNew] = users_.try_emplace(name);
    return isNew ? &entry->second : nullptr;
}

const CFtpUser* CFtpUserTable::CheckPassword(const std::string& name, const std::string& password) const {
    const auto found = users_.find(name);
    if (found == users_.end() || found->second.password.empty()) return nullptr;
    // In a time that does not tell how much of it was right.
    const std::string& right = found->second.password;
    size_t difference = right.size() ^ password.size();
    for (size_t i = 0; i < password.size(); ++i)
        difference |= static_cast<uint8_t>(password[i] ^ right[i % right.size()]);
    return difference == 0 ? &found->second : nullptr;
}

std::optional<FtpSettings> ParseDirectives(const std::vector<std::string>& lines, const FtpLogFunction& log) {
    return CDirectiveParser(log).Parse(lines);
}

std::vector<std::string> SplitDirectiveArgs(std::string_view line) {
    std::vector<std::string> words;
    for (size_t at = line.find_first_not_of(kBlanks); at < line.size(); at = line.find_first_not_of(kBlanks, at + 1)) {
        std::string& word = words.emplace_back();
        if (line[at] != '"') {
            for (; at < line.size() && kBlanks.find(line[at]) == kBlanks.npos; ++at) word += line[at];
            continue;
        }
        for (++at; at < line.size() && line[at] != '"'; ++at) {
            const bool isEscape = line[at] == '\\' && at + 1 < line.size();
            const size_t letter = isEscape ? kEscapeLetters.find(line[++at]) : kEscapeLetters.npos;
            word += letter == kEscapeLetters.npos ? line[at] : kEscaped[letter];
        }
    }
    return words;
}

std::string QuoteDirectiveArg(std::string_view text) {
    std::string escaped(text);
    SearchReplace(escaped, "\\", "\\\\");
    SearchReplace(escaped, "\"", "\\\"");
    return Quoted(escaped);
}

AddressClass ClassifyAddress(uint32_t ip) {
    if (ip == kLoopback) return AddressClass::Loopback;
    const bool isLan = ip >> 24 == 10 || ip >> 16 == (169 << 8 | 254) || ip >> 16 == (192 << 8 | 168);
    return isLan ? AddressClass::Lan : AddressClass::Wan;
}

}  // namespace quayserve
