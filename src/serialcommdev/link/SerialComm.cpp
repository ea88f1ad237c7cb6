#include "serialcommdev/link/SerialComm.h"

#include <array>

namespace serialcommdev {
namespace {

constexpr int kTimeCriticalPriority = 15;
constexpr uint32_t kReadWaitMs = 2000, kWriteLimitMs = 5000;
constexpr size_t kReadBytes = 1024;

}  // namespace

bool CSerialComm::Open(const OpenRequest& request) {
    using Result = platform::SerialOpenResult;
    Close();
    const std::string name = request.portName.empty() ? "COM" + std::to_string(request.portNumber) : request.portName;
    const auto mode = platform::ParseSerialMode(request.mode);

    const std::scoped_lock lock(writeLock_);
    const Result result = mode ? port_.Open(name, {.baud = mode->baud}) : Result::ModeRefused;
    openError_ = result == Result::ModeRefused ? "Could not open comport: SetCommState returned an Error" : "";
    if (result != Result::Opened) return false;
    isClosing_ = isLost_ = false;
    thread_.SetPriority(kTimeCriticalPriority);
    if (thread_.Start() != 0) port_.Close();
    return port_.IsOpen();
}

void CSerialComm::Close() {
    isClosing_ = true;
    thread_.Stop();
    const std::scoped_lock lock(writeLock_);
    port_.Close();
}

bool CSerialComm::Write(std::string_view bytes) {
    const std::scoped_lock lock(writeLock_);
    return port_.IsOpen() && port_.Write(bytes, kWriteLimitMs);
}

bool CSerialComm::WriteWithoutWaiting(std::string_view bytes) {
    const std::unique_lock lock(writeLock_, std::try_to_lock);
    return lock && port_.IsOpen() && port_.Write(bytes, 0);
}

// Only Close ends it, not the request that all threads get when the process ends: the last commands to a device still
// need their answers then.
void CSerialComm::ThreadProc(CSimpleThread& thread) {
    std::array<uint8_t, kReadBytes> bytes;
    while (!isClosing_) {
        (void)thread.IsRunning();  // a sign of life
        const auto count = port_.Read(bytes, kReadWaitMs, &thread.GetStopEvent());
        if (!count) {
            isLost_ = true;
            return OnLost();
        }
        if (*count > 0) OnReceive(std::string(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(*count)));
    }
}

}  // namespace serialcommdev
