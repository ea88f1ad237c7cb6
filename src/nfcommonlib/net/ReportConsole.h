#pragma once

#include <functional>
#include <string>

#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/timers/UtilityTimer.h"

// A debug console that asks its owner for a text again and again: for owners at work on an audio thread, which must not
// print. The text is made on the timer's thread; an empty one prints nothing.
class CReportConsole : private CUtilityTimerCallback {
public:
    CReportConsole(const std::string& name, int intervalMs, std::function<std::string()> makeText);

private:
    void OnTimer(CUtilityTimer*) override { console_.Write(makeText_()); }

    const std::function<std::string()> makeText_;
    CTcpConsole console_;
    CUtilityTimer timer_;  // the last member: it uses the others
};
