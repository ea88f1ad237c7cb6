#include "nfcommonlib/idle/threads/DebugConsole.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "nfcommonlib/logs/LogAppend.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/text/Console.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

std::atomic<int> closeDelaySeconds{0};

struct LogFile {
    std::mutex mutex;
    CLogAppend file;
    bool isOpen = false;
    std::atomic<DebugPrintCallback> otherCallback{nullptr};

    void Write(const char* text) {
        const std::lock_guard guard(mutex);
        file.Write(text);
    }
};

LogFile& GetLogFile() {
    static CNeverDestroyed<LogFile> file;
    return file.Get();
}

void PrintToFile(const char* text, int length) {
    GetLogFile().Write(text);
    if (const DebugPrintCallback other = GetLogFile().otherCallback) other(text, length);
}

}  // namespace

void OpenDebugConsole(const char* title, int x, int y) {
    CreateDebugConsole(title, x, y);
}

void SetDebugConsoleCloseDelay(int seconds) {
    closeDelaySeconds = seconds;
}

void DestroyDebugConsole() {
    if (closeDelaySeconds > 0) DebugPrintf("Console is being destroyed!");
    for (int i = 0; i < closeDelaySeconds * 10; ++i) {
        platform::SleepMs(100);
        DebugPrintf(".");
    }
    CloseDebugConsole();
}

platform::WindowHandle GetDebugConsoleWindow() {
    return 0;
}

void StartConsoleLogFile(const std::string& path) {
    StopConsoleLogFile();
    LogFile& log = GetLogFile();
    {
        const std::lock_guard guard(log.mutex);
        log.isOpen = log.file.Open(path);
        if (!log.isOpen) return;
        log.file.Write("----------------- Console logging started --------------\n");
    }
    log.otherCallback = SetDebugPrintCallback(PrintToFile);
}

void StopConsoleLogFile() {
    LogFile& log = GetLogFile();
    const std::lock_guard guard(log.mutex);
    if (!std::exchange(log.isOpen, false)) return;
    SetDebugPrintCallback(log.otherCallback);
    log.file.Write("----------------- Console logging stopped --------------\n");
    log.file.Close();
}

void DebugConsoleWrite(std::string_view text) {
    if (HasDebugConsole()) platform::WriteConsole(text);
}

void DebugConsoleWriteWide(std::u16string_view text) {
    DebugConsoleWrite(platform::TextFromUtf16(text));
}
