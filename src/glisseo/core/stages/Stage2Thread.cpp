#include "glisseo/core/stages/Stage2Thread.h"

#include <utility>

CStage2Thread::CStage2Thread(std::function<void()> work) : work_(std::move(work)) {
    constexpr int kTimeCritical = 15;
    thread_.SetPriority(kTimeCritical);
    thread_.Start();
}

CStage2Thread::~CStage2Thread() {
    thread_.Stop();
}

void CStage2Thread::Begin() {
    busy_ = true;
    thread_.Wake();
}

void CStage2Thread::Wait() {
    while (busy_ && thread_.IsActive()) done_.Wait(1);
}

void CStage2Thread::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    while (thread.WaitForStop(1000)) {
        if (!busy_) continue;
        work_();
        busy_ = false;
        done_.Set();
    }
}
