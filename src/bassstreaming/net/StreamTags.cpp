#include "bassstreaming/net/StreamTags.h"

#include <algorithm>
#include <charconv>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace bassstreaming {
namespace {

constexpr size_t kLongestTitle = 511;
constexpr int kLongestJoinedTitle = 259;

// What follows the name in the last line that begins with it.
std::string_view FindValue(const std::vector<std::string>& lines, std::string_view name) {
    std::string_view value;
    for (const std::string_view line : lines) {
        if (EqualNoCase(line.substr(0, name.size()), name)) value = line.substr(name.size());
    }
    return value;
}

}  // namespace

StreamHeaders ReadStreamHeaders(const std::vector<std::string>& lines) {
    return {.bitrateKbps = LeadingNumber(FindValue(lines, "icy-br:")),
            .metadataInterval = std::max(LeadingNumber(FindValue(lines, "icy-metaint:")), 0),
            .isFile = !FindValue(lines, "Content-Length:").empty() && FindValue(lines, "icy-").empty() &&
                      FindValue(lines, "Accept-Ranges:").ends_with("bytes"),
            .stationName = CleanServerText(FindValue(lines, "icy-name:")),
            .server = CleanServerText(FindValue(lines, "Server:")),
            .contentType = ToLowerString(CleanServerText(FindValue(lines, "Content-Type:")))};
}

std::optional<std::string> TitleFromIcyMetadata(std::string_view metadata) {
    constexpr std::string_view kField = "StreamTitle='";
    const size_t field = metadata.find(kField);
    if (field == std::string_view::npos) return std::nullopt;
    metadata.remove_prefix(field + kField.size());
    const size_t length = metadata.find("';");
    if (length == std::string_view::npos) return std::nullopt;
    return length <= kLongestTitle ? CleanServerText(metadata.substr(0, length)) : "";
}

std::optional<std::string> TitleFromComments(const std::vector<std::string>& comments) {
    const std::string artist = CleanServerText(FindValue(comments, "artist="));
    const std::string title = CleanServerText(FindValue(comments, "title="));
    if (title.empty()) return std::nullopt;
    return artist.empty() ? title : platform::FirstLetters(artist + " - " + title, kLongestJoinedTitle);
}

std::string CleanServerText(std::string_view text) {
    text = text.substr(0, kLongestTitle);
    std::string clean = platform::TextFromOutside(text);
    std::ranges::replace_if(
        clean, [](unsigned char c) { return c < ' '; }, ' ');
    return TrimmedCopy(clean);
}

int LeadingNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

}  // namespace bassstreaming
