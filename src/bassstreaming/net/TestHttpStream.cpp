#include "bassstreaming/net/TestHttpStream.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

#include "bassstreaming/net/StreamTags.h"
#include "nfcommonlib/net/http/SimpleHTTP.h"
#include "nfcommonlib/net/http/WebAddress.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {
namespace {

constexpr int kTimeoutMs = 5000;
constexpr std::array<int, 3> kHeadRefusals = {400, 405, 501};

std::optional<std::string_view> TextAfter(std::string_view text, std::string_view mark) {
    const size_t start = text.find(mark);
    if (start == std::string_view::npos) return std::nullopt;
    return text.substr(start + mark.size());
}

}  // namespace

CSimpleHTTP_Options CTestHttpStream::MakeOptions() const {
    CSimpleHTTP_Options options;
    if (!userAgent.empty()) options.sUserAgent = userAgent;
    options.iBindAddress = bindAddress_;
    options.iTimeoutMs = kTimeoutMs;
    options.bKeepHeaders = true;
    options.thread = thread;
    return options;
}

bool CTestHttpStream::Test(const CWebAddress& address, uint32_t bindAddress) {
    bindAddress_ = bindAddress;
    refusesHead = false;
    bitrateKbps = 0;
    name = status = "";
    contentType = "N/A";

    CSimpleHTTP_Options head = MakeOptions();
    head.bHead = true;
    if (std::string body; !CSimpleHTTP::Request(address, body, &head)) {
        // SHOUTcast 1.x hangs up at a HEAD request, or refuses it in one way or another.
        if (const auto isUp = ProbeShoutcast1(address)) return *isUp;
        if (std::ranges::count(kHeadRefusals, head.iReplyCode) == 0) {
            status = "Error " + CleanServerText(head.sError);
            return false;
        }
        if (const auto isUp = ProbeXspf(address)) return *isUp;
        refusesHead = true;
        name = "Server does not support HEAD";
        status = CleanServerText(head.sError);
        return true;
    }

    const StreamHeaders headers = ReadStreamHeaders(head.vReplyHeaders);
    for (const std::string_view family : {"audio/", "application/"}) {
        if (headers.contentType.starts_with(family)) contentType = headers.contentType.substr(family.size());
    }
    bitrateKbps = headers.bitrateKbps;
    name = headers.stationName;
    server = headers.server;
    if (!name.empty()) return true;
    if (head.vReplyHeaders.empty()) {
        if (const auto isUp = ProbeShoutcast1(address)) return *isUp;
    }
    status = "Not an audio stream";
    return false;
}

// The page is one line: listeners, status, peak, maximum, unique listeners, bit rate, title.
std::optional<bool> CTestHttpStream::ProbeShoutcast1(const CWebAddress& address) {
    constexpr size_t kStatusField = 1, kBitrateField = 5;
    const std::string& path = address.GetParts().path;
    if (path != "/" && !path.starts_with("/;")) return std::nullopt;  // its own form for players: "/;stream.mp3"
    CSimpleHTTP_Options options = MakeOptions();
    options.sUserAgent = "Lynx";  // players get the stream in place of the page
    std::string page;
    if (!CSimpleHTTP::Request(address.WithPath("/7.html"), page, &options)) return std::nullopt;

    const std::vector<std::string> fields = SplitCommaList(TextAfter(page, "<body>").value_or(""));
    if (fields.size() <= kBitrateField) return std::nullopt;
    if (LeadingNumber(fields[kStatusField]) == 0) {
        status = "Stream Down (SC 1.x)";
        return false;
    }
    const int kbps = LeadingNumber(fields[kBitrateField]);
    if (kbps == 0) return std::nullopt;
    name = FormatString("%i kbps (SC 1.x)", kbps);
    return true;
}

std::optional<bool> CTestHttpStream::ProbeXspf(const CWebAddress& address) {
    std::string path = address.GetParts().path, page;
    if (!path.starts_with('/') || path == "/") return std::nullopt;
    path.insert(std::min(path.find('?'), path.size()), ".xspf");
    CSimpleHTTP_Options options = MakeOptions();
    if (!CSimpleHTTP::Request(address.WithPath(path), page, &options)) return std::nullopt;

    bitrateKbps = LeadingNumber(TextAfter(page, "Bitrate: ").value_or(""));
    if (const auto rest = TextAfter(page, "Stream Title: ")) {
        const size_t lineEnd = rest->find('\n');
        const std::string title = CleanServerText(rest->substr(0, lineEnd));
        if (lineEnd == std::string_view::npos || title.empty()) return std::nullopt;
        name = title + " (XSPF)";
        return true;
    }
    if (!TextAfter(page, "<playlist")) return std::nullopt;
    status = "Stream Unavailable (XSPF)";
    return false;
}

}  // namespace bassstreaming
