#include "nfprocbase/status/NfPbHttpStatus.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/status/NfProcBaseStatus.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/ParameterTexts.h"

namespace {

constexpr const char* kStatusKeys[] = {
    "status_cpu",    "status_ram",         "status_ip",          "status_hostname",
    "status_uptime", "status_num_remotes", "status_remote_port",
};
constexpr const char* kQuerySeparators = "=&";

// This page alone is dark. Others share the look of CNfHttp::AppendPageHeader.
constexpr const char* kPageHead =
    "<!DOCTYPE html><html><head><meta name=\"viewport\" content=\"width=device-width\"><title>Status Page</title>"
    "</head>\n";
constexpr const char* kStyle =
    "<style> a { color: #FFFFFF; } a:link { text-decoration: none; } a:visited { text-decoration: none; } a:hover { "
    "text-decoration: underline; } a:active { text-decoration: underline; } body { font-family: sans-serif; } "
    "@media (max-width: 700px) { td { display: inline-block; margin: 2px; } } "
    "</style>\n";
constexpr const char* kBody = "<body style=\"background-color:#2a313d; color:white\">\n";
constexpr const char* kAlarmStyle = " style=\"color:#FFFFFF; background-color:#FF0000\"";
constexpr const char* kQuietStyle = " style=\"color:#80FF80\"";
constexpr const char* kTable = "<table border=\"0\" cellpadding=\"5\" cellspacing=\"5\" >";
constexpr const char *kOddCell = " bgcolor=\"#323b49\"", *kEvenCell = " bgcolor=\"#242a34\"";

// Cells in rows of four, in two shades by turns.
class CCells {
public:
    explicit CCells(std::string& page) : page_(page) {}

    void Add(const CNfParameter& parameter, const std::string& text) {
        const uint32_t colour = parameter.GetColour();
        page_ += "<td";
        page_ += index_ % 2 == 1 ? kOddCell : kEvenCell;
        if (colour != kNfNoColour) AppendFormat(page_, " style=\"color:#%06X\"", colour & 0xFFFFFF);
        page_ += ">" + HtmlText(text) + "</td>";
        if (++index_ % 4 == 0) page_ += "</tr><tr>";
    }

private:
    std::string& page_;
    int index_ = 0;
};

std::string TextOf(const CNfParameter& parameter) {
    return GetWebTitleWithValue(parameter, WebLogins::Masked).GetLongestText();
}

}  // namespace

void CNfPbHttpStatus::Init(const CNfPbHttpStatusSetup& setup) {
    setup_ = setup;
    productInfo_ = setup.objectMgr->GetProductInfo();
    items_.clear();
    for (const char* const key : kStatusKeys) {
        if (CNfParameter* const item = setup.status->FindStatusParameter(key)) items_.push_back(item);
    }
    for (CNfParameter* const item : setup.extraItems) {
        if (item) items_.push_back(item);
    }
    registration_.Enter(setup.http, *this);
}

bool CNfPbHttpStatus::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = "Status Overview";
    path = "/status?refresh=15";
    return true;
}

bool CNfPbHttpStatus::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path, "/status")) return false;
    const std::string query = request.query.value_or("");
    const int refresh = std::max(GetOptionIntSep(kQuerySeparators, query, "refresh", 0), 0);
    const bool acknowledges =
        setup_.alarms && GetOptionIntSep(kQuerySeparators, query, "ack", 0) == 1 && request.MayChange();
    if (acknowledges) setup_.alarms->Acknowledge();

    std::string& page = request.body;
    page = kPageHead;
    // Links of this page are relative, so it works under whatever name the browser knows the unit.
    if (refresh != 0) {
        AppendFormat(page, "<meta http-equiv=\"refresh\" content=\"%i; url=/status?refresh=%i\">", refresh, refresh);
    }
    page += kStyle;
    page += kBody;
    if (acknowledges) page += HtmlKeepAddress("/status?refresh=" + std::to_string(refresh));

    const bool isAlarm = setup_.alarms && setup_.alarms->IsActive();
    const std::string headingStyle = !setup_.alarms ? "" : isAlarm ? kAlarmStyle : kQuietStyle;
    const auto plainCell = [&page](const std::string& text) { page += "<td>" + HtmlText(text) + "</td>"; };
    page += "<h2 " + headingStyle + ">" + kTable + "<tr>";
    plainCell(productInfo_.productName.GetLongestText());
    plainCell(productInfo_.version);
    if (const CNfParameter* const location =
            setup_.objectMgr->FindParameterByName("placeholder_system_location_string")) {
        plainCell(location->GetValueText());
    }
    plainCell(productInfo_.hostName);
    page += "</tr></table></h2>";

    if (const CNfParameter* const error = setup_.status->GetSystemError(); error && error->GetValue() != 0) {
        CStringAbbr title;
        error->GetTitleWithValue(title);
        page += std::string("<h3") + kAlarmStyle + ">" + HtmlText(title.GetLongestText()) + "</h3>";
    }

    CCells cells(page);
    page += std::string(kTable) + "<tr>";
    for (const CNfParameter* const item : items_) cells.Add(*item, TextOf(*item));
    page += "</tr></table>";

    for (CNfPbHttpStatus_Custom* const section : setup_.customSections) section->AppendHtml(request, page);

    if (setup_.alarms) {
        page += "<h2 " + headingStyle + ">" + (isAlarm ? "Alarms" : "No Alarms") + "</h2>" + kTable + "<tr>";
        CCells alarmCells(page);
        for (const CNfParameter* const alarm : setup_.alarms->GetAlarms()) {
            const std::string text = alarm ? TextOf(*alarm) : "";
            if (!text.empty()) alarmCells.Add(*alarm, text);
        }
        page += "</tr></table>";
        if (isAlarm) {
            const std::string same = refresh != 0 ? FormatString("refresh=%i&", refresh) : "";
            page += "<p>" + HtmlLinkTo("/status?" + same + "ack=1", "Click to acknowledge alarms") + "</p>";
        }
    }
    setup_.http->AppendPageFooter(page);
    return true;
}
