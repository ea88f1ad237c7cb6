#include "platform/sound/SoundThread.h"

#include <exception>

#include "platform/text/Console.h"

namespace platform {
namespace {

constexpr int kDriverOrder = 48;  // above the engine's own audio threads, below the system's interrupt threads

void RunGuarded(const std::function<void()>& body, ISoundDriverCallback& callback) {
    std::string reason;
    try {
        body();
        return;
    } catch (const std::exception& exception) {
        reason = exception.what();
    } catch (...) {
        reason = "unknown exception";
    }
    WriteConsole("Sound driver thread ended: " + reason + "\n");
    callback.OnResetRequest();
}

}  // namespace

bool CSoundThread::Start(const std::string& name, bool isRealtime, ISoundDriverCallback& callback,
                         std::function<void()> body) {
    Stop();
    stopping_ = false;
    stopEvent_.Reset();
    return thread_.Start(name, [isRealtime, &callback, body = std::move(body)] {
        if (isRealtime) SetThreadPriority(CurrentThreadId(), kTimeCriticalLevel, kDriverOrder);
        SetFlushToZero();
        RunGuarded(body, callback);
    });
}

void CSoundThread::SignalStop() {
    stopping_ = true;
    stopEvent_.Set();
}

void CSoundThread::Stop() {
    SignalStop();
    thread_.Join();
}

}  // namespace platform
