#include "nftcpweb/pages/DiagnosticPages.h"

#include <algorithm>
#include <mutex>

#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/MultimediaTimer.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "platform/system/CpuTimes.h"
#include "platform/system/Process.h"

namespace {

using std::to_string;

std::mutex debugTextLock;
std::string debugText;

std::string Bold(const std::string& text) {
    return "<b>" + HtmlText(text) + "</b>";
}
std::string Gray(const std::string& text) {
    return "<font color=\"gray\">" + HtmlText(text) + "</font>";
}
std::string PriorityOf(uint32_t threadId) {
    return ThreadPriorityName(platform::GetThreadPriority(threadId));
}

std::string IdleCell(const CSimpleThread& thread) {
    constexpr int kShortestLimitMs = 5000;
    if (thread.IsStallCheckExempt()) return "N/A";
    const uint32_t heartbeat = thread.GetHeartbeat();
    const auto idleMs = static_cast<int32_t>(platform::TickCount() - heartbeat);
    // One that waits for work is not late, however long that takes.
    const bool isLate = !thread.IsInWait() && idleMs > std::max(kShortestLimitMs, thread.GetFreezeLimit());
    return FormatString("<td%s>%i ms</td>", isLate ? " bgcolor=\"#FF0000\"" : "", idleMs);
}

std::string BuildThreadRow(const std::string& number, const CSimpleThread& thread) {
    if (!thread.IsActive()) return MarkupRow({number, "-", Gray(thread.GetName()), "-", "-", "-", "-", "-"});
    const std::optional<double> seconds = platform::ReadThreadUserSeconds(thread.GetThreadId());
    return MarkupRow({number, to_string(thread.GetThreadId()), Bold(thread.GetName()), IdleCell(thread),
                      seconds ? FormatString("%.01f", *seconds) : "?", ThreadPriorityName(thread.GetPriority()),
                      to_string(thread.GetAffinityMask()), to_string(thread.GetIdealProcessor())});
}

std::string BuildTimerName(const TimerInfo& timer) {
    if (timer.clientNames.empty()) return Bold(timer.name);
    std::string names;
    for (const std::string& client : SplitString(timer.clientNames, '\n')) names += Bold(client + "*") + "<br>";
    return names;
}

void BuildMutexReport(CNfHttpRequest& request) {
    constexpr size_t kLongestText = 128;
    request.front->AppendPageHeader(request.body, "Mutex Report");
    request.body += "Mutex Stalls:<br>";
    for (int i = 0; i < StallRing::kSlots; ++i) {
        request.body += to_string(i) + ": " + HtmlText(StallRing::GetText(i).substr(0, kLongestText)) + "<br>";
    }
    request.front->AppendPageFooter(request.body);
}

void AppendTimerStatistics(std::string& page, const CUtilityTimerStatistics& record) {
    constexpr double kNsPerMs = 1e6;
    const auto calls = static_cast<double>(record.callCount);
    page += Bold(record.name) + "<br>";
    AppendFormat(page, "Interval: %i ms   Calls: %.0f<br>Runtime Avg: %.05f ms  Longest: %.05f ms<br><br>",
                 record.intervalMs, calls, static_cast<double>(record.totalNs) / std::max(calls, 1.0) / kNsPerMs,
                 static_cast<double>(record.longestCallNs) / kNsPerMs);
}

void BuildUtilityTimersPage(CNfHttpRequest& request, bool resets) {
    std::string& page = request.body;
    page = "Utility Timers<br>" + HtmlLinkTo("/utilitytimers/", "[Refresh]") + "<br>" +
           HtmlLinkTo("/utilitytimers/reset", "[Reset Statistics]") + "<br><br>";
    if (resets) {
        GetUtilityTimerSingleton().ResetStatistics();
        page += "Statistics reset.<br>";
        return;
    }
    std::vector<CUtilityTimerStatistics> records;
    GetUtilityTimerSingleton().GetStatistics(records);
    const auto slowest = std::ranges::max_element(records, {}, &CUtilityTimerStatistics::longestCallNs);
    if (slowest != records.end() && slowest->longestCallNs > 0) {
        page += "<b>Slowest: </b>";
        AppendTimerStatistics(page, *slowest);
    }
    for (const CUtilityTimerStatistics& record : records) AppendTimerStatistics(page, record);
}

}  // namespace

void SetHttpDebugText(const std::string& text) {
    const std::scoped_lock lock(debugTextLock);
    debugText = text;
}

CDiagnosticPages::CDiagnosticPages(std::string productName, std::vector<CNfHttpDataSource> dataSources)
    : productName_(std::move(productName)),
      dataSources_(std::move(dataSources)),
      ownerThreadId_(platform::CurrentThreadId()) {}

bool CDiagnosticPages::NfHttp_HandleRequest(CNfHttpRequest& request) {
    const std::string path = ToLowerString(request.path);
    if (path == "/threads") {
        BuildThreadsPage(request);
    } else if (path == "/mutexes") {
        BuildMutexReport(request);
    } else if (path == "/consoles") {
        BuildConsolesPage(request);
    } else if (path.starts_with("/utilitytimers")) {
        BuildUtilityTimersPage(request, path == "/utilitytimers/reset");
    } else if (path == "/debug") {
        const std::scoped_lock lock(debugTextLock);
        request.contentType = "text/plain";
        request.body = debugText;
    } else {
        return false;
    }
    return true;
}

void CDiagnosticPages::StartTable(CNfHttpRequest& request, const char* subject, const std::string& note) const {
    request.body += "<h3>" + HtmlText(productName_) + ": " + subject + "</h3>" + note;
    request.front->AppendTableStart(request.body);
}

void CDiagnosticPages::BuildThreadsPage(CNfHttpRequest& request) const {
    request.front->AppendPageHeader(request.body, "Threads");
    AppendThreadTable(request);
    request.body += "<br>";
    AppendTimerThreadTable(request);
    for (const CNfHttpDataSource& source : dataSources_) request.body += "<br>" + source();
    request.front->AppendPageFooter(request.body);
}

void CDiagnosticPages::AppendThreadTable(CNfHttpRequest& request) const {
    std::string& page = request.body;
    const uint32_t processId = platform::CurrentProcessId();
    StartTable(
        request, "threads",
        "Process " + to_string(processId) + ", affinity " + to_string(platform::GetThreadAffinity(processId)) + "<br>");
    page += TextRow({"Idx", "ID", "Name", "Idle", "Time", "Priority", "Affinity", "Ideal CPU"});
    page += MarkupRow({"--", to_string(ownerThreadId_), Bold("Primary Thread"), "--", "--", PriorityOf(ownerThreadId_),
                       to_string(GetDefaultThreadAffinity()), "-1"});
    CSimpleThreadManager& threads = CSimpleThreadManager::Get();
    threads.LockRegistry();
    size_t number = 0;
    for (const CSimpleThread* const thread : threads.GetList()) {
        page += BuildThreadRow(FormatString("%zu/%zu", ++number, threads.GetList().size()), *thread);
    }
    threads.UnlockRegistry();
    page += "</table>\n";

    std::vector<ThreadListEntry> others;
    if (!threads.GetExternalThreads(others) || others.empty()) return;
    StartTable(request, "External Threads");
    page += TextRow({"ID", "Label", "Priority"});
    for (const ThreadListEntry& thread : others) {
        page += TextRow({to_string(thread.threadId), thread.name, to_string(thread.basePriority)});
    }
    page += "</table>\n";
}

void CDiagnosticPages::AppendTimerThreadTable(CNfHttpRequest& request) const {
    std::string& page = request.body;
    StartTable(request, "timers");
    page += TextRow({"Idx", "Thread ID", "Name", "Delay", "Resolution", "Priority", "Affinity"});
    const std::vector<TimerInfo> timers = CTimerManager::Get().GetTimers();
    for (size_t i = 0; i < timers.size(); ++i) {
        const TimerInfo& timer = timers[i];
        const std::string number = FormatString("%zu/%zu", i + 1, timers.size()),
                          affinity = to_string(timer.affinityMask);
        page += timer.isStarted ? MarkupRow({number, to_string(timer.callbackThreadId), BuildTimerName(timer),
                                             to_string(timer.periodMs), to_string(timer.resolutionMs),
                                             PriorityOf(timer.callbackThreadId), affinity})
                                : MarkupRow({number, "-", Gray(timer.name), "-", "-", "-", affinity});
    }
    page += "</table>";
}

void CDiagnosticPages::BuildConsolesPage(CNfHttpRequest& request) const {
    std::string& page = request.body;
    request.front->AppendPageHeader(page, "Consoles");
    const std::vector<TcpConsoleEntry> consoles = GetTcpConsoleList();
    if (consoles.empty()) {
        page += "<h3>" + HtmlText(productName_) + ": consoles</h3><p>No consoles available</p>";
    } else {
        StartTable(request, "consoles");
        page += TextRow({"Title", "Port"});
        for (const TcpConsoleEntry& console : consoles) {
            const std::string port = to_string(console.port);
            const std::string address = "telnet://" + CutAtChar(request.GetHeader("Host"), ':') + ":" + port;
            page += MarkupRow({HtmlLinkTo(address, console.title), HtmlLinkTo(address, port)});
        }
        page += "</table>";
    }
    request.front->AppendPageFooter(page);
}
