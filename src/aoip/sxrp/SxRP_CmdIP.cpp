#include "aoip/sxrp/SxRP_CmdIP.h"

#include <algorithm>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr size_t kLongestText = 63;
constexpr std::string_view kWords[] = {"address", "netmask", "gateway", "hostname", "dhcp"};

Tokens::const_iterator FindWord(const Tokens& tokens, std::string_view word) {
    return std::ranges::find_if(tokens, [&](const std::string& token) { return EqualNoCase(token, word); });
}

// Empty when it is not given.
std::string ValueOf(const Tokens& tokens, std::string_view word) {
    const auto found = FindWord(tokens, word);
    if (tokens.end() - found < 2) return "";
    return std::ranges::count(kWords, ToLowerString(found[1])) == 0 ? found[1] : "";
}

bool IsDottedOrEmpty(const std::string& text) {
    return text.empty() || FormatIpAddress(ParseIpAddressMask(text)) == text;
}

}  // namespace

std::string CSxRP_CmdIP::Describe() const {
    const CSxRPQuery& query = client_.query;
    std::string lines =
        FormatString("IP ADDR:\"%s\" LINK:%i", query.GetText(SxQuery::Address).c_str(), query.GetInt(SxQuery::Link));
    if (query.GetInt(SxQuery::HasDhcp) != 0) AppendFormat(lines, " DHCP:%i", query.GetInt(SxQuery::IsDhcpOn));
    return lines + "\nIP hostname " + WithoutControls(query.GetText(SxQuery::HostName).substr(0, kLongestText)) + "\n";
}

bool CSxRP_CmdIP::Command(const Tokens& arguments) {
    if (!arguments.empty() && !(client_.mayWrite && Configure(arguments))) return false;
    Subscribe();
    if (arguments.empty()) SendPrint();
    return true;
}

bool CSxRP_CmdIP::Configure(const Tokens& arguments) const {
    const CSxRPQuery& query = client_.query;
    if (query.GetInt(SxQuery::HasNetwork) == 0) return true;
    const std::string address = ValueOf(arguments, "address"), netmask = ValueOf(arguments, "netmask"),
                      gateway = ValueOf(arguments, "gateway"), name = ValueOf(arguments, "hostname");
    if (!IsDottedOrEmpty(address) || !IsDottedOrEmpty(netmask) || !IsDottedOrEmpty(gateway)) return false;

    if (!name.empty()) query.SetText(SxQuery::SetHostName, MakeSafeFileName(name.substr(0, kLongestText)));
    const bool wantsDhcp = FindWord(arguments, "dhcp") != arguments.end() && query.GetInt(SxQuery::HasDhcp) != 0;
    if (!wantsDhcp && address.empty()) return true;
    query.SetInt(SxQuery::SetDhcp, wantsDhcp);
    if (!wantsDhcp) {
        query.SetText(SxQuery::SetAddress, address);
        if (!netmask.empty()) query.SetText(SxQuery::SetNetmask, netmask);
        if (!gateway.empty()) query.SetText(SxQuery::SetGateway, gateway == "0.0.0.0" ? "" : gateway);
    }
    query.Call(SxQuery::ApplyNetwork);
    return true;
}

}  // namespace aoip
