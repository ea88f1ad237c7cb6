#include "stereogen/feed/RdsSyncThread.h"

#include <algorithm>
#include <stdexcept>

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/chain/FrameworkBlock.h"

namespace {

constexpr size_t kPieceSamples = 25088;

}  // namespace

RdsSyncThread::RdsSyncThread(RdsGenerator& rds) : synchroniser_(rds) {
    samples_.reserve(kPieceSamples);
    if (!thread_.Start("RdsSyncThread", [this] { Loop(); })) throw std::runtime_error("no thread for external RDS");
}

RdsSyncThread::~RdsSyncThread() {
    WaitUntilDone();
    PassOn(kQuit);
    thread_.Join();
}

void RdsSyncThread::Feed(std::span<const float> composite, Job job) {
    while (!composite.empty()) {
        const auto piece = composite.first(std::min(composite.size(), kPieceSamples));
        composite = composite.subspan(piece.size());
        WaitUntilDone();
        samples_.assign(piece.begin(), piece.end());
        job_ = job;
        job.reserve = 0;
        PassOn(kWork);
    }
}

void RdsSyncThread::WaitUntilDone() const {
    state_.wait(kWork);
}

void RdsSyncThread::PassOn(State next) {
    state_ = next;
    state_.notify_all();
}

void RdsSyncThread::Loop() {
    platform::SetFlushToZero();
    RunInRealtime(StGenThreadOrder::Worker);
    uint64_t affinity = 0;
    for (state_.wait(kDone); state_ == kWork; state_.wait(kDone)) {
        KeepAffinity(affinity, job_.affinity);
        // A fault costs one piece. The thread must go on, or the one that hands over blocks would wait for ever.
        (void)StGenGuardThread("RdsSyncThread", [this] {
            synchroniser_.PushWithoutData(job_.reserve, job_.modulator_rate);
            synchroniser_.Process(samples_, job_.rate, job_.modulator_rate);
        });
        PassOn(kDone);
    }
}
