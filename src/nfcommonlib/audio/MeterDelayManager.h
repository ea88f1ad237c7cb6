#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>

// Ring of meter records, one for each block of audio, from which displays take the record of the audio they hear rather
// than the newest one. A reader with a position of its own gets everything merged that it has not seen yet, so a slow
// display misses no peak.
//
// T is plain data. When it has them, these fields are filled here: `ringPosition` (where the ring stood at the read)
// and `blocks` (at least 1). GetDelayed needs a `timeStamp` in ms.
//
// One audio thread pushes, any thread may read; neither ever waits. A reader position belongs to one thread.
template <class T>
class CMeterDelayManager {
    static_assert(std::is_trivially_copyable_v<T>);

public:
    static constexpr int kReaders = 100;
    static constexpr int kMaxMerged = 200;  // records that one read merges

    virtual ~CMeterDelayManager() = default;

    void SetSize(int records) {  // not while others push or read
        size_ = std::max(2, records);
        slots_ = std::make_unique<Slot[]>(static_cast<size_t>(size_));
        written_ = 0;
        for (auto& position : readers_) position = 0;
        ResetRecords();
    }
    int GetSize() const { return size_; }

    void Push(T record) {
        if constexpr (requires { record.blocks; })
            if (record.blocks == 0) record.blocks = 1;
        const int64_t number = written_.load(std::memory_order_relaxed);
        Store(number, record);
        written_.store(number + 1, std::memory_order_release);
        hasData_ = true;
    }

    void ResetRecords() {
        T idle{};
        Clear(idle);
        for (int i = 0; i < size_; ++i) Store(i, idle);
        hasData_ = false;
    }
    bool HasData() const { return hasData_; }

    void SetDefaultDelay(int blocks) { defaultDelay_ = blocks; }

    // The record of so many blocks ago: 1 (and less) is the newest, -1 the default delay. A reader of 0 to 99 also gets
    // the records since its last read merged into it.
    void Read(T& out, int delay = -1, int reader = -1) {
        if (size_ == 0) return;
        const int64_t written = written_.load(std::memory_order_acquire);
        if (delay == -1) delay = defaultDelay_;
        TakeMerged(out, written, written - std::clamp(delay, 1, size_ - 1), reader);
    }

    // The record of a moment, between two records if Interpolate is wanted. False when there is none (yet).
    [[nodiscard]] bool GetDelayed(T& out, uint32_t time, int reader) requires requires(T record) { record.timeStamp; }
    {
        const int64_t written = written_.load(std::memory_order_acquire);
        const auto isAfter = [time](const T& record) { return static_cast<int32_t>(record.timeStamp - time) > 0; };
        T later{}, earlier{};
        const int64_t oldest = std::max<int64_t>(0, written - (size_ - 1));
        for (int64_t number = written - 1; number >= oldest; --number, later = earlier) {
            earlier = Load(number);
            if (isAfter(earlier)) continue;
            const bool isExact = earlier.timeStamp == time;
            if (!isExact && number == written - 1) return false;
            if (!WantsInterpolation()) {
                TakeMerged(out, written, isExact ? number : number + 1, reader);
                return true;
            }
            if (isExact) {
                out = earlier;
            } else {
                const auto span = static_cast<float>(later.timeStamp - earlier.timeStamp);
                out = later;
                Interpolate(earlier, later, static_cast<float>(time - earlier.timeStamp) / span, out);
            }
            Finish(out);
            return true;
        }
        return false;
    }

protected:
    virtual void Merge(const T& /*record*/, T& /*into*/) {}  // usually the larger of each value
    virtual void Finish(T& /*record*/) {}                    // before a reader gets it
    virtual void Clear(T& record) { record = T{}; }          // what the ring holds before there is audio
    virtual bool WantsInterpolation() const { return false; }
    // The weight of the later record is 0 to 1; `out` begins as a copy of it.
    virtual void Interpolate(const T& /*earlier*/, const T& /*later*/, float /*weight*/, T& /*out*/) {}

private:
    // Words are stored one by one, so that a reader that has fallen a whole ring behind sees at worst values of two
    // blocks.
    static constexpr size_t kWords = (sizeof(T) + 3) / 4;
    using Slot = std::array<std::atomic<uint32_t>, kWords>;

    Slot& At(int64_t number) const { return slots_[static_cast<size_t>(number % size_)]; }

    void Store(int64_t number, const T& record) {
        std::array<uint32_t, kWords> words{};
        std::memcpy(words.data(), &record, sizeof(T));
        Slot& slot = At(number);
        for (size_t i = 0; i < kWords; ++i) slot[i].store(words[i], std::memory_order_relaxed);
    }

    T Load(int64_t number) const {
        std::array<uint32_t, kWords> words;
        const Slot& slot = At(number);
        for (size_t i = 0; i < kWords; ++i) words[i] = slot[i].load(std::memory_order_relaxed);
        T record;
        std::memcpy(static_cast<void*>(&record), words.data(), sizeof(T));
        return record;
    }

    void TakeMerged(T& out, int64_t written, int64_t target, int reader) {
        const int64_t wrapped = target < 0 ? target + size_ : target;  // before the first round the ring is idle there
        out = Load(wrapped);
        if (reader >= 0 && reader < kReaders) {
            int64_t& last = readers_[static_cast<size_t>(reader)];
            const int64_t reachable = size_ - 1 - (written - target);
            const int64_t count = std::clamp<int64_t>(target - last, 0, std::min<int64_t>(kMaxMerged, reachable));
            for (int64_t number = target - count; number < target; ++number) Merge(Load(number), out);
            last = std::max<int64_t>(target, 0);
            if constexpr (requires { out.ringPosition; }) out.ringPosition = static_cast<int32_t>(written % size_);
        }
        Finish(out);
    }

    int size_ = 0;
    std::unique_ptr<Slot[]> slots_;
    std::atomic<int64_t> written_{0};  // records so far; the next one goes to this number modulo the size
    std::atomic<bool> hasData_{false};
    std::atomic<int> defaultDelay_{1};
    std::array<int64_t, kReaders> readers_{};  // number of the record that each got last
};
