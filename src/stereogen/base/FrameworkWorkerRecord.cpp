#include "stereogen/base/FrameworkWorkerRecord.h"

#include <stdexcept>

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"

namespace {

constexpr char kThread[] = "ProcessingChain Thread";

}  // namespace

FrameworkWorkerRecord::~FrameworkWorkerRecord() {
    stop_ = true;
    start_.Set();
    thread_.Join();
}

void FrameworkWorkerRecord::start_thread() {
    if (thread_.IsJoinable()) return;
    const auto run = [this] {
        platform::SetFlushToZero();
        RunInRealtime(StGenThreadOrder::Worker);
        serve();
    };
    if (!thread_.Start(kThread, run)) throw std::runtime_error("no thread to assist");
}

void FrameworkWorkerRecord::serve() {
    uint64_t applied = 0;
    while (start_.Wait(), !stop_) {
        KeepAffinity(applied, affinity);
        try {
            run_(job_, 1);
        } catch (...) {
            StGenAssert(false, "exception on an assist thread, half a block is lost");
            StGenFaultFilter(kThread, {});
            StGenFaultFlags();
        }
        done_.Set();
    }
}

void FrameworkWorkerRecord::run_both() {
    if (!thread_.IsJoinable()) {
        run_(job_, 0);
        run_(job_, 1);
        return;
    }
    start_.Set();
    const struct Waiter {  // the job lies on this stack, also when its first half throws
        ~Waiter() { done.Wait(); }
        platform::CEvent& done;
    } waiter{done_};
    run_(job_, 0);
}
