#include "farview/base/EngineUrl.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace farview {
namespace {

constexpr size_t kLongestHost = 253, kLongestTitle = 80;
constexpr long kHighestPort = 65535;
constexpr std::pair<const char*, const char*> kStreams[] = {
    {"lossless", "nicam"}, {"lossy", "vorbis"}, {"none", "noaudio"}};

// Takes the first separator and what follows it off the text, and returns the latter.
std::string_view CutFrom(std::string_view& text, char separator) {
    const size_t at = text.find(separator);
    if (at == std::string_view::npos) return {};
    return std::exchange(text, text.substr(0, at)).substr(at + 1);
}

// Browsers escape the bytes of UTF-8.
std::string Decode(std::string_view part) {
    return platform::TextInWindows1252(platform::TextFromOutside(UrlDecode(part)));
}

bool IsHostName(const std::string& host) {
    constexpr std::string_view kAllowed = "abcdefghijklmnopqrstuvwxyz0123456789.-_";
    return !host.empty() && host.size() <= kLongestHost &&
           ToLowerString(host).find_first_not_of(kAllowed) == std::string::npos;
}

std::string ReadQuery(std::string_view query, std::string_view key) {
    std::string value;
    FindOption("=&", query, key, &value);
    return Decode(value);
}

}  // namespace

// Each part is decoded after it was cut out, so that an escaped separator separates nothing.
std::optional<EngineUrl> EngineUrl::Parse(std::string_view text, std::string_view scheme) {
    const std::string trimmed = TrimmedCopy(text), prefix = std::string(scheme) + "://";
    if (!EqualNoCase(trimmed.substr(0, prefix.size()), prefix)) return std::nullopt;
    std::string_view rest = std::string_view(trimmed).substr(prefix.size());

    EngineUrl url;
    if (rest.find('@') != std::string_view::npos) {
        std::string_view user = rest;
        rest = CutFrom(user, '@');
        url.password = Decode(user.find(':') == std::string_view::npos ? user : CutFrom(user, ':'));
    }
    const std::string_view query = CutFrom(rest, '?');
    CutFrom(rest, '/');
    const std::string portText = Decode(CutFrom(rest, ':'));
    char* end = nullptr;
    const long port = std::strtol(portText.c_str(), &end, 10);
    url.host = Decode(rest);
    if (!IsHostName(url.host) || port < 0 || port > kHighestPort) return std::nullopt;
    if (*end == '\0') url.port = static_cast<int>(port);

    url.title = ReadQuery(query, "title").substr(0, kLongestTitle);
    std::ranges::replace_if(
        url.title, [](unsigned char c) { return c < ' '; }, ' ');
    for (const auto& [stream, option] : kStreams) {
        if (EqualNoCase(ReadQuery(query, "stream"), stream)) url.audioOption = option;
    }
    return url;
}

std::string EngineUrl::GetClientOptions() const {
    std::string options = "host=" + host;
    if (port != 0) AppendFormat(options, " port=%i", port);
    if (*audioOption) AppendFormat(options, " %s", audioOption);
    return options;
}

bool EngineUrl::IsThisComputer() const {
    return host == "127.0.0.1" || EqualNoCase(host, "localhost");
}

}  // namespace farview
