#pragma once

#include <atomic>
#include <climits>
#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

namespace bassstreaming {

struct UrlTestResult {
    enum Status { kUntested = -1, kFailed, kUsable, kRefusesHead };

    std::string url;
    std::string text;  // for a status line
    Status status = kUntested;
    int timeMs = INT_MAX;
};

// The fastest of the best kind first; then, as they are written, the usable ones, those that refuse HEAD, and the rest.
std::vector<std::string> RankUrls(std::vector<UrlTestResult> results);

// While a stream stands by, tests its addresses once a minute, so that it calls a live one first when it is needed.
// It has its own thread, since a test takes seconds and must not hold up a stop. Any thread may call.
class CUrlRanking : private CSimpleThreadHandler {
public:
    ~CUrlRanking() override { Stop(); }

    void Start(const std::string& userAgent);
    void RequestStop() { thread_.RequestStop(); }
    void Stop() { thread_.Stop(); }

    void Reset(const std::string& urlList, const std::string& bindText);  // forgets all results and begins anew
    void SetActive(bool on);

    std::vector<UrlTestResult> GetResults() const;
    std::string GetRankedList() const;  // empty until a pass has ended

private:
    void ThreadProc(CSimpleThread& thread) override;
    void TestNext();
    bool IsTestDue();
    UrlTestResult Test(const std::string& url, int number, const std::string& bindText);

    std::string userAgent_;
    std::atomic<bool> isActive_{false};

    mutable std::mutex mutex_;
    std::string urlList_, bindText_, rankedList_;
    std::vector<UrlTestResult> results_;
    size_t next_ = 0;  // to be tested; behind the last between two passes
    platform::TickMs passEnd_ = 0;
    int resetCount_ = 0;

    CSimpleThread thread_{"CUrlRanking::thread", this};
};

}  // namespace bassstreaming
