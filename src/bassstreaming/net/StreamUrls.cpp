#include "bassstreaming/net/StreamUrls.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {

std::vector<std::string> SplitUrlList(std::string_view text) {
    std::vector<std::string> urls = SplitString(TrimmedCopy(text), ' ', {.unquote = true});
    for (std::string& url : urls) {
        if (url.find("://") == std::string::npos) url.insert(0, "http://");
    }
    return urls;
}

std::string FindPlaylistEntry(std::string_view playlist, size_t turn) {
    std::vector<std::string> entries;
    for (std::string& line : SplitString(playlist, '\n')) {
        TrimChars(line, " \t\r\xEF\xBB\xBF");
        if (FindNoCase(line, "File") == 0) line.erase(0, line.find('=') + 1);
        if (FindNoCase(line, "http://") == 0 || FindNoCase(line, "https://") == 0) entries.push_back(line);
    }
    return entries.empty() ? "" : entries[turn % entries.size()];
}

uint32_t ResolveBindAddress(std::string_view text) {
    if (text.empty() || text == "0.0.0.0") return 0;
    std::string dotted(text);
    if (MacAddress mac; ParseMacAddress(text, mac)) {
        const auto adapter = FindAdapterByMac(mac);
        dotted = adapter && !adapter->ipv4.empty() ? adapter->ipv4.front() : "";
    }
    uint32_t mask = 0;
    const uint32_t address = ParseIpAddressMask(dotted, &mask);
    return address != 0 && mask == ~0U ? address : kUnusableBindAddress;
}

}  // namespace bassstreaming
