#include "nfcommonlib/audio/rates/Averager.h"

#include <algorithm>

#include "nfcommonlib/threads/RWLock.h"

namespace {

// The averager's lock, when it has one, for a scope.
class CGrabOptional {
public:
    CGrabOptional(CRWLock* lock, bool shared) : lock_(lock), shared_(shared) {
        if (lock_) lock_->Lock(shared_, "CAverager");
    }
    ~CGrabOptional() {
        if (lock_) lock_->Unlock(shared_);
    }
    CGrabOptional(const CGrabOptional&) = delete;
    CGrabOptional& operator=(const CGrabOptional&) = delete;

private:
    CRWLock* const lock_;
    const bool shared_;
};

}  // namespace

CAverager::CAverager() = default;
CAverager::~CAverager() = default;

void CAverager::SetLength(int length, int warmUp, bool withLock) {
    length = std::max(length, 0);
    if (length == length_) return;
    if (withLock && !lock_) lock_ = std::make_unique<CRWLock>("CAverager::rwl");
    CGrabOptional grab(lock_.get(), false);
    ring_.assign(length, 0);
    length_ = length;
    warmUp_ = warmUp;
    Reset();
}

int CAverager::Add(int value) {
    CGrabOptional grab(lock_.get(), true);
    if (skip_ > 0) {
        --skip_;
        return GetAverage();
    }
    if (length_ == 0) return 0;
    const int count = GetCount();
    int64_t sum = sum_.load(std::memory_order_relaxed) + value;
    if (count == length_) sum -= ring_[next_];
    ring_[next_] = value;
    next_ = (next_ + 1) % length_;
    sum_.store(sum, std::memory_order_relaxed);
    count_.store(std::min(count + 1, length_), std::memory_order_relaxed);
    return GetAverage();
}

void CAverager::Fill(int value) {
    CGrabOptional grab(lock_.get(), true);
    std::fill(ring_.begin(), ring_.end(), value);
    sum_ = int64_t{value} * length_;
    count_ = length_;
}

void CAverager::KeepNewest(int count) {
    CGrabOptional grab(lock_.get(), true);
    count = std::clamp(count, 0, GetCount());
    int64_t sum = 0;
    for (int age = 1; age <= count; ++age) sum += ring_[(next_ - age + length_) % length_];
    sum_ = sum;
    count_ = count;
}

int CAverager::Reset() {
    next_ = 0;
    sum_ = 0;
    count_ = 0;
    skip_ = warmUp_;
    return warmUp_;
}

int CAverager::GetAverage() const {
    const int count = GetCount();
    return count > 0 ? static_cast<int>(sum_.load(std::memory_order_relaxed) / count) : 0;
}

double CAverager::GetAverageDouble() const {
    const int count = GetCount();
    return count > 0 ? static_cast<double>(sum_.load(std::memory_order_relaxed)) / count : 0.0;
}

template <class Better>
int CAverager::FindExtreme(Better better) const {
    CGrabOptional grab(lock_.get(), true);
    const int count = GetCount();
    if (count == 0) return 0;
    int extreme = ring_[(next_ - 1 + length_) % length_];
    for (int age = 2; age <= count; ++age) {
        const int value = ring_[(next_ - age + length_) % length_];
        if (better(value, extreme)) extreme = value;
    }
    return extreme;
}

int CAverager::GetMax() const {
    return FindExtreme([](int a, int b) { return a > b; });
}

int CAverager::GetMin() const {
    return FindExtreme([](int a, int b) { return a < b; });
}
