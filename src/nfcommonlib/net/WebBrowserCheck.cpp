#include "nfcommonlib/net/WebBrowserCheck.h"

#include <algorithm>
#include <array>

bool IsWebBrowser(std::string_view firstBytes) {
    // Only how a request begins counts: the address behind the method can be longer than any buffer.
    constexpr std::array<std::string_view, 9> kMethods = {"GET ",    "POST ",  "HEAD ",    "OPTIONS ", "PUT ",
                                                          "DELETE ", "PATCH ", "CONNECT ", "TRACE "};
    if (std::ranges::any_of(kMethods, [&](std::string_view method) { return firstBytes.starts_with(method); }))
        return true;
    // A TLS record (its type, version and length) with a "client hello". What the page chooses can stand in it, too.
    constexpr std::string_view kRecord("\x16\x03", 2), kClientHello("\x01\x00", 2);
    constexpr size_t kRecordHeader = 5;
    return firstBytes.size() > kRecordHeader && firstBytes.starts_with(kRecord) &&
           firstBytes.substr(kRecordHeader).starts_with(kClientHello);
}
