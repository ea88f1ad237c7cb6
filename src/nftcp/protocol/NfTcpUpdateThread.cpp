#include "nftcp/protocol/NfTcpUpdateThread.h"

#include <algorithm>
#include <utility>

#include "platform/threads/Clock.h"

namespace {

constexpr int64_t kNsPerMs = 1'000'000;
constexpr int64_t kBatchIntervalNs = 50 * kNsPerMs;
constexpr int64_t kGatherNs = 5 * kNsPerMs;  // changes seldom come alone
constexpr uint32_t kIdleMs = 100;

}  // namespace

CNfTcpUpdateThread::CNfTcpUpdateThread(const char* name, std::function<bool()> sendBatch)
    : sendBatch_(std::move(sendBatch)), thread_(name, this) {}

bool CNfTcpUpdateThread::Start(int priority) {
    thread_.SetPriority(priority);
    return thread_.Start() == 0;
}

void CNfTcpUpdateThread::NoteChange() {
    if (!isWoken_.exchange(true)) thread_.Wake();
}

void CNfTcpUpdateThread::ThreadProc(CSimpleThread& thread) {
    int64_t nextBatchNs = 0;
    do {
        platform::SleepUntilNs(std::max(nextBatchNs, platform::MonotonicNs() + kGatherNs));
        isWoken_ = false;
        const int64_t nowNs = platform::MonotonicNs();
        if (sendBatch_()) nextBatchNs = nowNs + kBatchIntervalNs;
    } while (thread.WaitForStop(kIdleMs));
}
