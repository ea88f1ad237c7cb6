#include "nfcommonlib/net/ReportConsole.h"

#include <utility>

CReportConsole::CReportConsole(const std::string& name, int intervalMs, std::function<std::string()> makeText)
    : makeText_(std::move(makeText)) {
    CTcpConsoleSettings settings;
    settings.name = name;
    console_.Start(settings);
    timer_.SetName("CReportConsole::timer");
    timer_.Start(this, intervalMs);
}
