#include "nfcommonlib/idle/logs/LogThread.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <utility>

#include "nfcommonlib/logs/LogAppend.h"

namespace {

constexpr uint32_t kPassMs = 10000;
constexpr int kPieceBytes = 16383;

std::atomic<int> activeCount{0};

}  // namespace

CLogThread::~CLogThread() {
    thread_.Stop();
    if (registered_) --activeCount;
}

void CLogThread::Start(const std::string& path) {
    thread_.Stop();
    path_ = path;
    if (thread_.Start() == 0 && !std::exchange(registered_, true)) ++activeCount;
}

int CLogThread::GetActiveCount() {
    return activeCount;
}

void CLogThread::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kPassMs)) WriteOut();
    WriteOut();
}

void CLogThread::WriteOut() {
    std::array<char, kPieceBytes> piece;
    while (const int used = std::min(fifo_.GetUsed(), kPieceBytes)) {
        const int got = fifo_.Get(piece.data(), used);
        CLogAppend file;
        if (file.Open(path_)) file.Write({piece.data(), static_cast<size_t>(got)});
    }
}
