#include "platform/sound/SoundThread.h"

#include <exception>

#include "platform/text/Console.h"

namespace platform {
namespace {

constexpr int kDriverOrder = 48;  // above the engine's own audio threads, below the system's interrupt threads

bool RunGuarded(const std::function<bool()>& body) {
    std::string reason;
    try {
        return body();
    } catch (const std::exception& exception) {
        reason = exception.what();
    } catch (...) {
        reason = "unknown exception";
    }
    WriteConsole("Sound driver thread ended: " + reason + "\n");
    return false;
}

}  // namespace

bool CSoundThread::Start(const std::string& name, bool isRealtime, std::function<bool()> body,
                         std::function<void()> onFailure) {
    Stop();
    stopping_ = false;
    stopEvent_.Reset();
    return thread_.Start(name, [isRealtime, body = std::move(body), onFailure = std::move(onFailure)] {
        if (isRealtime) SetThreadPriority(CurrentThreadId(), kTimeCriticalLevel, kDriverOrder);
        SetFlushToZero();
        if (!RunGuarded(body)) onFailure();
    });
}

void CSoundThread::RequestStop() {
    stopping_ = true;
    stopEvent_.Set();
}

void CSoundThread::Stop() {
    RequestStop();
    thread_.Join();
}

}  // namespace platform
