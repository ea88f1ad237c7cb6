#include "nfcommonlib/net/WebBrowserCheck.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

bool IsMethodLetter(char c) {
    const char letter = static_cast<char>(c | 0x20);
    return IsDigit(c) || (letter >= 'a' && letter <= 'z') ||
           std::string_view("!#$%&'*+-.^_`|~").find(c) != std::string_view::npos;
}

// "POST /address HTTP/1.1". The method may be any word: a page that the browser believes to come from our own port, by
// a host name that has changed its address, chooses that itself. Method and address can each be longer than any buffer,
// so a line without an end counts as well.
bool IsHttpRequest(std::string_view firstBytes) {
    constexpr size_t kLongestWord = 64;  // with which another protocol begins
    const auto methodEnd = std::ranges::find_if_not(firstBytes, IsMethodLetter);
    const size_t methodLength = static_cast<size_t>(methodEnd - firstBytes.begin());
    if (methodLength > kLongestWord) return true;
    if (methodLength == 0 || !firstBytes.substr(methodLength).starts_with(" /")) return false;
    const size_t lineEnd = firstBytes.find('\n');
    return lineEnd == std::string_view::npos || firstBytes.substr(0, lineEnd).find(" HTTP/") != std::string_view::npos;
}

}  // namespace

bool IsWebBrowser(std::string_view firstBytes) {
    if (IsHttpRequest(firstBytes)) return true;
    // A TLS record (its type, version and length) with a "client hello". What the page chooses can stand in it, too.
    constexpr std::string_view kRecord("\x16\x03", 2), kClientHello("\x01\x00", 2);
    constexpr size_t kRecordHeader = 5;
    return firstBytes.size() > kRecordHeader && firstBytes.starts_with(kRecord) &&
           firstBytes.substr(kRecordHeader).starts_with(kClientHello);
}
