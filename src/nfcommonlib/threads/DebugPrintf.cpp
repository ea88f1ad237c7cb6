#include "nfcommonlib/threads/DebugPrintf.h"

#include <atomic>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <mutex>
#include <string>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/ThreadSnapshot.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"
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

    void Add(const char* text) {
        const std::lock_guard guard(mutex_);
        if (texts_.size() == kMaxQueuedTexts) {
            ++lostCount_;
            return;
        }
        texts_.emplace_back(text);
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

enum class Console { None, Unthreaded, Threaded };

struct Outputs {
    std::atomic<DebugPrintCallback> callback{nullptr};
    std::atomic<Console> console{Console::None};
    std::atomic<bool> toStdout{false};
    CConsoleQueue queue;

    bool IsAnyOn() const { return callback.load() || console.load() != Console::None || toStdout.load(); }
};

Outputs& GetOutputs() {
    static CNeverDestroyed<Outputs> outputs;
    return outputs.Get();
}

void OpenConsole(const char* name, Console kind) {
    Console opened = Console::None;
    const bool isFirst = GetOutputs().console.compare_exchange_strong(opened, kind);
    const char* const form = (isFirst ? kind : opened) == Console::Threaded ? "Threaded" : "Unthreaded";
    const std::string title =
        platform::FormatText("%s %s [%i]", name, form, static_cast<int>(platform::CurrentProcessId()));
    if (!isFirst) {
        DebugPrintf("## Superfluous console: \"%s\" - not created\n", title.c_str());
        return;
    }
    platform::SetConsoleTitle(title);
    DebugPrintf("## %sConsole \"%s\" created.\n", kind == Console::Threaded ? "Threaded " : "", title.c_str());
}

// Text and end go out in one piece, so that the lines of several threads do not mix.
__attribute__((format(printf, 1, 0))) void Print(const char* fmt, va_list args, const char* end) {
    Outputs& outputs = GetOutputs();
    if (!outputs.IsAnyOn()) return;
    char text[kTextSize];
    platform::FormatBufferV(text, sizeof text - std::strlen(end), fmt, args);
    std::strcat(text, end);
    if (const DebugPrintCallback callback = outputs.callback) callback(text, static_cast<int>(std::strlen(text)));
    const Console console = outputs.console;
    if (console == Console::Threaded) {
        outputs.queue.Add(text);
        return;
    }
    if (console == Console::Unthreaded) platform::WriteConsole(text);
    if (outputs.toStdout) platform::WriteConsole(text, platform::ConsoleStream::Output);
}

}  // namespace

void DebugPrintf(const char* fmt, ...) {
    va_list args;
    va_start(args, fmt);
    DebugPrintV(fmt, args);
    va_end(args);
}

void DebugPrintV(const char* fmt, va_list args) {
    Print(fmt, args, "");
}

void DebugPrintLine(const char* fmt, ...) {
    va_list args;
    va_start(args, fmt);
    Print(fmt, args, "\n");
    va_end(args);
}

DebugPrintCallback SetDebugPrintCallback(DebugPrintCallback callback) {
    return GetOutputs().callback.exchange(callback);
}

void SetDebugPrintStdout(bool on) {
    GetOutputs().toStdout = on;
}

// Position and size are ignored: the console is the terminal that the program was started in.
void CreateDebugConsole(const char* name, int, int, int, int) {
    OpenConsole(name, Console::Unthreaded);
}

void CreateThreadedDebugConsole(const char* name, int, int, int, int) {
    const bool isThreaded = GetOutputs().console == Console::None && GetOutputs().queue.Start();
    OpenConsole(name, isThreaded ? Console::Threaded : Console::Unthreaded);
}

// --- Idle: no program switches these on ---

bool HasDebugConsole() {
    return GetOutputs().console != Console::None;
}

// The thread of a threaded console writes what it has been given, and then sleeps until there is another console.
void CloseDebugConsole() {
    GetOutputs().console = Console::None;
}
