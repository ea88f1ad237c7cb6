#include "nfcommonlib/threads/DebugPrintf.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugConsole.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/ThreadSnapshot.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace {

constexpr size_t kTextSize = 1024;
constexpr size_t kMaxQueuedTexts = 1000;

// Hands texts to a thread that writes them, in the order in which they came, so that printing never waits.
class CConsoleQueue {
public:
    bool Start() {
        if (thread_.IsJoinable()) return true;  // of an earlier console
        const bool started = thread_.Start("Console", [this] { Run(); });
        if (started) RegisterExternalThreadName(thread_.GetId(), "Console");
        return started;
    }

    void Add(const std::string& text) {
        const std::lock_guard guard(mutex_);
        if (texts_.size() == kMaxQueuedTexts) {
            ++lostCount_;
            return;
        }
        texts_.push_back(text);
        filled_.notify_one();
    }

private:
    void Run() {
        for (;;) {
            std::unique_lock lock(mutex_);
            filled_.wait(lock, [this] { return !texts_.empty(); });
            std::string text = std::move(texts_.front());
            texts_.pop_front();
            if (texts_.empty() && lostCount_ > 0) {
                text += platform::FormatText("## %i texts lost\n", std::exchange(lostCount_, 0));
            }
            lock.unlock();
            platform::WriteConsole(text);
        }
    }

    platform::CThread thread_;
    std::mutex mutex_;
    std::condition_variable filled_;
    std::deque<std::string> texts_;
    int lostCount_ = 0;
};

// Text files of the system end their lines with CR LF.
class CPrintFile {
public:
    void SetPath(const std::string& path) {
        const std::lock_guard guard(mutex_);
        file_.Close();
        isOn_ = !path.empty() && file_.Open(path, platform::CFile::Mode::Append);
    }

    bool IsOn() const { return isOn_.load(std::memory_order_relaxed); }

    void Write(const std::string& text) {
        const std::string line = AddCarriageReturns(text);
        const std::lock_guard guard(mutex_);
        // A full disk must not hinder whoever prints.
        if (file_.IsOpen()) (void)!file_.Write(line);
    }

private:
    std::mutex mutex_;
    platform::CFile file_;
    std::atomic<bool> isOn_{false};
};

struct Outputs {
    std::atomic<DebugPrintCallback> callback{nullptr};
    std::atomic<bool> toStdout{false};
    std::atomic<bool> hasConsole{false};
    std::atomic<bool> isThreaded{false};
    std::atomic<int> closeDelayTenths{0};
    CPrintFile file;
    CConsoleQueue queue;
    std::mutex creationMutex;
};

Outputs& GetOutputs() {
    static CNeverDestroyed<Outputs> outputs;
    return outputs.Get();
}

bool IsAnyOutputOn(const Outputs& outputs) {
    return outputs.callback.load(std::memory_order_relaxed) || outputs.toStdout.load(std::memory_order_relaxed) ||
           outputs.hasConsole.load(std::memory_order_relaxed) || outputs.file.IsOn();
}

void Print(Outputs& outputs, const std::string& text) {
    if (const DebugPrintCallback callback = outputs.callback) callback(text.c_str(), static_cast<int>(text.size()));
    if (outputs.file.IsOn()) outputs.file.Write(text);
    if (outputs.isThreaded) {
        outputs.queue.Add(text);
        return;
    }
    if (outputs.hasConsole) platform::WriteConsole(text);
    if (outputs.toStdout) platform::WriteConsole(text, platform::ConsoleStream::Output);
}

std::string ConsoleTitle(const char* name, bool threaded) {
    return platform::FormatText("%s%s [%i]", name, threaded ? " Threaded" : " Unthreaded",
                                static_cast<int>(platform::CurrentProcessId()));
}

}  // namespace

void DebugPrintf(const char* fmt, ...) {
    if (!IsAnyOutputOn(GetOutputs())) return;
    va_list args;
    va_start(args, fmt);
    DebugPrintV(fmt, args);
    va_end(args);
}

void DebugPrintV(const char* fmt, va_list args) {
    char buffer[kTextSize];
    platform::FormatBufferV(buffer, sizeof buffer, fmt, args);
    Print(GetOutputs(), buffer);
}

void DebugPrintLine(const char* fmt, ...) {
    va_list args;
    va_start(args, fmt);
    DebugPrintV(fmt, args);
    va_end(args);
    DebugPrintf("\n");
}

void SetDebugPrintCallback(DebugPrintCallback callback) {
    GetOutputs().callback = callback;
}

void SetDebugPrintStdout(bool on) {
    GetOutputs().toStdout = on;
}

void SetDebugPrintFile(const std::string& path) {
    GetOutputs().file.SetPath(path);
}

bool CreateDebugConsole(const char* name, int, int, int, int) {
    Outputs& outputs = GetOutputs();
    const std::string title = ConsoleTitle(name, outputs.isThreaded);
    if (outputs.hasConsole.exchange(true)) {
        DebugPrintf("## Superfluous console: \"%s\" - not created\n", title.c_str());
        return true;
    }
    platform::SetConsoleTitle(title);
    DebugPrintf("## %sConsole \"%s\" created.\n", outputs.isThreaded ? "Threaded " : "", title.c_str());
    return true;
}

bool CreateThreadedDebugConsole(const char* name, int x, int y, int cx, int cy) {
    Outputs& outputs = GetOutputs();
    {
        const std::lock_guard guard(outputs.creationMutex);
        if (!outputs.hasConsole && !outputs.isThreaded) outputs.isThreaded = outputs.queue.Start();
    }
    return CreateDebugConsole(name, x, y, cx, cy);
}

bool HasDebugConsole() {
    return GetOutputs().hasConsole;
}

bool OpenDebugConsole(const char* title, int x, int y) {
    constexpr int kDefaultSize = -1;
    return CreateDebugConsole(title, x, y, kDefaultSize, kDefaultSize);
}

void SetDebugConsoleCloseDelay(int seconds) {
    GetOutputs().closeDelayTenths = seconds * 10;
}

// The thread of a threaded console writes what it has been given, and then sleeps until there is another console.
void DestroyDebugConsole() {
    Outputs& outputs = GetOutputs();
    if (outputs.closeDelayTenths > 0) DebugPrintf("Console is being destroyed!");
    for (int i = 0; i < outputs.closeDelayTenths; ++i) {
        platform::SleepMs(100);
        DebugPrintf(".");
    }
    outputs.isThreaded = false;
    outputs.hasConsole = false;
}

platform::WindowHandle GetDebugConsoleWindow() {
    return 0;
}

void StartConsoleLogFile(const std::string& path) {
    StopConsoleLogFile();
    GetOutputs().file.SetPath(path);
    GetOutputs().file.Write("----------------- Console logging started --------------\n");
}

void StopConsoleLogFile() {
    GetOutputs().file.Write("----------------- Console logging stopped --------------\n");
    GetOutputs().file.SetPath("");
}

void DebugConsoleWrite(std::string_view text) {
    if (HasDebugConsole()) platform::WriteConsole(text);
}

void DebugConsoleWriteWide(std::u16string_view text) {
    DebugConsoleWrite(platform::TextFromUtf16(text));
}
