#include "snmplink/TestPage.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "snmplink/AgentFeed.h"

namespace snmplink {
namespace {

constexpr std::string_view kModeOn = "/test_mode=1", kModeOff = "/test_mode=0", kTestTraps = "/test_traps";
constexpr int64_t kWidestRangeWithLinks = 5;

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return EqualNoCase(text.substr(0, start.size()), start);
}

}  // namespace

void CTestPage::Answer(CNfHttpRequest& request, const std::string& rest) const {
    const bool isOrder = StartsWithNoCase(rest, "/test_");
    if (isOrder && !request.MayChange()) {
        request.status = 403;
        request.body = "Pages of other sites cannot send traps.";
        return;
    }
    const bool isMode = StartsWithNoCase(rest, kModeOn) || StartsWithNoCase(rest, kModeOff);
    if (isMode && !request.front->AdmitToSetting(*request.connection, setup_.testMode, "SNMP Test Mode")) {
        request.answered = true;
        return;
    }
    std::string& page = request.body;
    request.extraHeaders = kNoForeignFrame;
    request.front->AppendPageHeader(page, "SNMP management");
    AppendFormat(page, "%s SNMP Test Page - %s<br><br>", HtmlText(request.front->GetProductName()).c_str(),
                 HtmlLinkTo(setup_.urlPrefix, "Reload").c_str());
    page += BuildContent(request, rest);
    request.front->AppendPageFooter(page);
}

std::string CTestPage::BuildContent(const CNfHttpRequest& request, const std::string& rest) const {
    const std::vector<CNfParameter*>& published = setup_.feed.GetPublished();
    std::string page;
    if (rest == "/humanpaths") {
        for (const CNfParameter* const parameter : published) page += HtmlText(parameter->GetLookupName()) + "<br>\n";
        return page;
    }
    if (page = ExplainMissingAgent(); !page.empty()) return page;

    if (StartsWithNoCase(rest, kModeOn)) setup_.testMode.SetRaw(1);
    if (StartsWithNoCase(rest, kModeOff)) setup_.testMode.SetRaw(0);
    if (setup_.testMode.GetValue() == 0) {
        return setup_.extraText +
               "You may use this page to test SNMP traps.<br><br><b>Please note:</b><br>"
               "While test mode is enabled, no auto-generated SNMP traps will be sent,<br>"
               "and any GETs will return the test value, not the actual value.<br><br>" +
               HtmlLinkTo(setup_.urlPrefix + std::string(kModeOn), "Click here to enable SNMP test mode") + "<br>";
    }
    page = "Test mode enabled<br><br>" + setup_.extraText +
           HtmlLinkTo(setup_.urlPrefix + std::string(kModeOff),
                      "Click here to disable SNMP test mode and restore normal SNMP functionality") +
           "<br><br>Not all items labeled \"send\" below have traps, but all set/clear items do.<br><br>";
    if (StartsWithNoCase(rest, kTestTraps)) page += SendTestValue(rest.substr(kTestTraps.size()));

    page += "\n<b>Test Traps</b><br>\n";
    request.front->AppendTableStart(page);
    for (const CNfParameter* const parameter : published) {
        page +=
            "<tr><td>" + HtmlText(parameter->GetLookupName()) + "</td><td> " + BuildLinks(*parameter) + "</td></tr>\n";
    }
    return page + "</table>";
}

std::string CTestPage::ExplainMissingAgent() const {
    if (setup_.enable && setup_.enable->GetValue() == 0) {
        return "SNMP is disabled.<br><br>Enable it in " + HtmlText(setup_.tree.GetMenuLocation(setup_.enable)) +
               ".<br><br>" + setup_.extraText;
    }
    if (setup_.feed.GetConnectionCount() > 0) return "";
    if (setup_.enable) return "Error: No SNMP Agent Connection";
    return "No SNMP agent connection.<br><br>The <b>Mibwright.dll</b> Windows SNMP Extension must be loaded by the "
           "SNMP agent. <br><br>" +
           setup_.extraText;
}

// "/CVX/io/alarm=1"; a number without a value is sent as 0.
std::string CTestPage::SendTestValue(const std::string& order) const {
    const size_t equals = order.rfind('=');
    const bool hasValue = equals != order.npos && equals != 0;
    const std::string name = hasValue ? order.substr(0, equals) : order;
    for (const CNfParameter* const parameter : setup_.feed.GetPublished()) {
        if (!EqualNoCase(parameter->GetLookupName(), name) && !EqualNoCase(parameter->GetPath(), name)) continue;
        setup_.feed.SendValue(*parameter, hasValue ? AtoiOrZero(&order[equals + 1]) : 0);
        return "";
    }
    return "Error: Parameter '" + HtmlText(name) + "' not found<br>";
}

std::string CTestPage::BuildLinks(const CNfParameter& parameter) const {
    const std::string address = setup_.urlPrefix + std::string(kTestTraps) + UrlPath(parameter.GetLookupName());
    const int64_t min = parameter.minValue, max = parameter.maxValue;
    if (parameter.HoldsText() || max - min > kWidestRangeWithLinks) return " " + HtmlLinkTo(address, "send");
    std::string links;
    for (int64_t value = min; value <= max; ++value) {
        const std::string number = std::to_string(value);
        const std::string title = value == 0 ? "clear" : max == 1 ? "set" : "set " + number;
        links += (links.empty() ? " <b>" : " | <b>") + HtmlLinkTo(address + "=" + number, title) + "</b>";
    }
    return links;
}

}  // namespace snmplink
