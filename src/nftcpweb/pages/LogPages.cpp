#include "nftcpweb/pages/LogPages.h"

#include <algorithm>
#include <tuple>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

std::string SizeCell(const platform::FileInfo& file) {
    return "<td align=\"right\">" + (file.isFolder ? "" : std::to_string(file.size / 1024) + " KB") + "</td>";
}

void ListFolder(CNfHttpRequest& request, const std::string& folder) {
    std::string& page = request.body;
    const std::string path = platform::TextFromOutside(request.path) + (request.path.ends_with('/') ? "" : "/");
    request.front->AppendPageHeader(page, "Index of " + path);
    page += "<h2>Index of " + HtmlText(path) + "</h2>\n";
    request.front->AppendTableStart(page);
    page += TextRow({"Name", "Modified", "Size"});
    for (const platform::FileInfo& file : platform::ListFolder(folder)) {
        char time[32];
        FormatSystemTimeMinutes(time, sizeof time, platform::FileTimeToSystemTime(FileTimeToLocal(file.writeTime)));
        const std::string name = file.name + (file.isFolder ? "/" : "");
        page += MarkupRow({HtmlLinkTo(request.hostPrefix + UrlPath(path + name), name), time, SizeCell(file)});
    }
    page += "</table>\n";
    request.front->AppendPageFooter(page);
}

void ServeBelow(CNfHttpRequest& request, const std::string& root, const std::string& rest) {
    const bool isRoot = rest.size() <= 1;
    const std::string path = isRoot ? root : root + platform::TextFromOutside(rest.substr(1));
    const bool isInside = isRoot || platform::LiesBelow(path, root);
    if (isRoot || (isInside && platform::FolderExists(path))) return ListFolder(request, path);
    request.answered = isInside && request.connection->SendFile(path);
    request.status = request.answered ? 0 : 404;
    request.body = "File not found";
}

}  // namespace

bool CLogPages::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = "Log Files";
    path = "/log/";
    return !logFolder_.empty();
}

bool CLogPages::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (const auto rest = PathBelow(request.path, "/dump"); rest && !dumpFolder_.empty()) {
        // The reports are for everybody, but a memory dump may hold passwords.
        const bool isOpen = rest->size() <= 1 || WildcardMatchNoCase("*.txt", *rest);
        if (isOpen || request.front->AdmitToPasswords(*request.connection)) {
            ServeBelow(request, dumpFolder_, *rest);
        } else {
            request.answered = true;
        }
        return true;
    }
    const auto rest = PathBelow(request.path, "/log"), history = PathBelow(request.path, "/log/history");
    if (logFolder_.empty() || !rest || (rest->size() > 1 && !history)) return false;
    if (CLogMgr* const logs = GetLogMgr()) logs->Flush();  // who looks wants the last lines
    if (history) {
        ServeBelow(request, logFolder_, *history);
    } else {
        ShowLatestLogs(request);
    }
    return true;
}

void CLogPages::ShowLatestLogs(CNfHttpRequest& request) const {
    std::string& page = request.body;
    const std::string history = request.hostPrefix + "/log/history/";
    request.front->AppendPageHeader(page, "Log Files");
    page += "<h2>&nbsp;&nbsp;" + HtmlText(productName_) + " log files</h2>\n";
    page += "<table cellpadding=\"0\" style=\"font-family: monospace\">\n<tr><th>Latest Logs</th></tr>\n";
    page += "<tr><td colspan=\"2\"><hr></td></tr>\n";
    for (const platform::FileInfo& log : platform::ListFolder(logFolder_)) {
        std::vector<platform::FileInfo> files = platform::ListFolder(logFolder_ + log.name);
        std::erase_if(files, [](const platform::FileInfo& file) {
            return !WildcardMatchNoCase("*.txt", file.name) && !WildcardMatchNoCase("*.log", file.name);
        });
        if (files.empty()) continue;
        // Written last; at midnight two are written at once. A time that is still to come is from a clock that was
        // wrong.
        const auto rank = [now = platform::FileTimeNow()](const platform::FileInfo& file) {
            return std::tuple(file.writeTime <= now, file.writeTime, file.name);
        };
        const platform::FileInfo& newest = *std::ranges::max_element(files, {}, rank);
        page += MarkupRow({HtmlLinkTo(history + UrlPath(log.name + "/" + newest.name), newest.name) + "&nbsp;&nbsp;",
                           SizeCell(newest)});
    }
    const auto addLink = [&page](const std::string& address, const char* title) {
        page += MarkupRow({"&nbsp;"}) + MarkupRow({"&nbsp;&nbsp;" + HtmlLinkTo(address, title)});
    };
    addLink(history, "Full Log History");
    if (!dumpFolder_.empty()) addLink(request.hostPrefix + "/dump/", "Dump Files");
    page += "</table>\n";
    request.front->AppendPageFooter(page);
}
