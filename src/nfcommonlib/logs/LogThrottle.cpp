#include "nfcommonlib/logs/LogThrottle.h"

#include <algorithm>
#include <cstdarg>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kMaxTotal = 0x7FFFFFF0;  // of both counts: a sender of bad packets reaches it within weeks

// Guards who is squelched on which log, and the names, for all logs: throttles and logs may go in any order.
CSimpleCritSec& SquelchMutex() {
    static CNeverDestroyed<CSimpleCritSec> mutex("CLogMgrInstance::critsecQueue");
    return mutex.Get();
}

}  // namespace

CLogThrottle::~CLogThrottle() {
    const CGrabSimpleCritSec guard(&SquelchMutex(), "~CLogThrottle");
    for (CLogMgrInstance* log : squelchedOn_) std::erase(log->squelched_, this);
}

void CLogThrottle::Set(const std::string& newName, int burst, int quietMs) {
    SetName(newName);
    maxCount = burst;
    windowMs = quietMs;
}

void CLogThrottle::SetName(const std::string& newName) {
    // The manager's thread reads the name of a throttle that is squelched.
    const CGrabSimpleCritSec guard(&SquelchMutex(), "SetName");
    name_ = newName;
}

// False for a message beyond the burst. Each attempt, let through or not, makes the quiet time start again.
bool CLogThrottle::Check() {
    const uint32_t now = platform::TickCount();
    if (lastAttempt_.GetAge(now) > windowMs) count = 0;
    lastAttempt_.Set(now);
    count = std::min(count + 1, kMaxTotal);
    return count < maxCount;
}

void CLogMgrClient::LogThrottled(CLogThrottle& throttle, int level, const char* format, ...) {
    if (!log_ || (throttle.maxTotal != 0 && throttle.total >= throttle.maxTotal)) return;
    if (!throttle.Check() && throttle.count != throttle.maxCount) return;
    va_list arguments;
    va_start(arguments, format);
    log_->Logv(level, format, arguments);
    va_end(arguments);

    throttle.total = std::min(throttle.total + 1, kMaxTotal);
    const char* const blank = throttle.name_.empty() ? "" : " ";
    if (throttle.maxTotal != 0 && throttle.total == throttle.maxTotal) {
        log_->Logf(kLogContinuation, "...%s%smessages turned off, maximum count %i reached", throttle.name_.c_str(),
                   blank, throttle.maxTotal);
    } else if (throttle.count == throttle.maxCount) {
        log_->Logf(kLogContinuation, "...%s%smessages squelched, %i in %i ms.", throttle.name_.c_str(), blank,
                   throttle.maxCount, throttle.windowMs);
        const CGrabSimpleCritSec guard(&SquelchMutex(), "LogThrottled");
        if (std::find(log_->squelched_.begin(), log_->squelched_.end(), &throttle) != log_->squelched_.end()) return;
        log_->squelched_.push_back(&throttle);
        throttle.squelchedOn_.push_back(log_);
    }
}

void CLogMgrInstance::Unsquelch() {
    std::vector<std::string> quietNames;
    {
        const CGrabSimpleCritSec guard(&SquelchMutex(), "Unsquelch");
        std::erase_if(squelched_, [&](CLogThrottle* throttle) {
            if (throttle->lastAttempt_.GetAge(platform::TickCount()) <= throttle->windowMs) return false;
            quietNames.push_back(throttle->name_);
            std::erase(throttle->squelchedOn_, this);
            return true;
        });
    }
    for (const std::string& name : quietNames) {
        Logf(kLogInfo, name.empty() ? "...%smessages unsquelched." : "...%s messages unsquelched.", name.c_str());
    }
}

void CLogMgrInstance::ReleaseThrottles() {
    const CGrabSimpleCritSec guard(&SquelchMutex(), "ReleaseThrottles");
    for (CLogThrottle* throttle : squelched_) std::erase(throttle->squelchedOn_, this);
    squelched_.clear();
}
