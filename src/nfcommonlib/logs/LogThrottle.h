#pragma once

#include <string>
#include <vector>

#include "nfcommonlib/timers/DraggedTimestamp.h"

class CLogMgrInstance;

// Keeps a repeating message from flooding a log: after a burst it is held back until its source has been quiet for a
// while. One for each source, used by one thread; see CLogMgrClient::LogThrottled.
class CLogThrottle {
public:
    CLogThrottle() = default;
    CLogThrottle(const std::string& name, int burst, int quietMs) { Set(name, burst, quietMs); }
    virtual ~CLogThrottle();
    CLogThrottle(const CLogThrottle&) = delete;
    CLogThrottle& operator=(const CLogThrottle&) = delete;

    void Set(const std::string& newName, int burst, int quietMs);
    void SetName(const std::string& newName);

    int maxCount = 5;      // messages in one burst
    int windowMs = 10000;  // quiet time that ends a burst
    int maxTotal = 0;      // messages in all, then it stays silent; 0 = no limit
    int count = 0;
    int total = 0;

private:
    friend class CLogMgrInstance;
    friend class CLogMgrClient;

    bool Check();

    std::string name_;
    CDraggedTimestamp lastAttempt_;
    std::vector<CLogMgrInstance*> squelchedOn_;
};
