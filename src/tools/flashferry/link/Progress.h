#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <utility>

namespace flashferry {

// What the thread that works the port tells the windows, and their wish that it stop. Any thread.
class CProgress {
public:
    struct State {
        std::string status;
        std::string resetScan;  // not empty while a device is sought with resets
        int blocks = 0, totalBlocks = 0;
        int64_t bytes = 0, totalBytes = 0;
        bool operator==(const State&) const = default;
    };

    State Get() const {
        const std::scoped_lock lock(mutex_);
        return state_;
    }
    template <class Change>
    void Update(Change change) {
        const std::scoped_lock lock(mutex_);
        change(state_);
    }
    void SetStatus(const std::string& text) {
        Update([&](State& state) { state.status = text; });
    }

    // An action begins a line, and its outcome is appended.
    void LogLine(const std::string& text) { LogAppend("\r\n" + text); }
    void LogAppend(const std::string& text) {
        const std::scoped_lock lock(mutex_);
        if (pendingLog_.size() > kLongestPendingLog) pendingLog_.clear();
        pendingLog_ += text;
    }
    std::string TakeLog() {
        const std::scoped_lock lock(mutex_);
        return std::exchange(pendingLog_, {});
    }

    void Cancel() { isCancelled_ = true; }
    bool IsCancelled() const { return isCancelled_; }

private:
    static constexpr size_t kLongestPendingLog = 16000;

    mutable std::mutex mutex_;
    State state_;
    std::string pendingLog_;
    std::atomic<bool> isCancelled_{false};
};

}  // namespace flashferry
