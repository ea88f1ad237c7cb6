#include "nfcommonlib/data/buffers/Fifo.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/InheritPriority.h"

CFifo::CFifo(int size)
    : capacity_(static_cast<uint32_t>(std::max(size, 0)) + 1),
      memory_(std::make_unique<uint8_t[]>(capacity_)),
      ring_(memory_.get()) {}

// Owners end both threads first. Should one still be inside its last call, this waits for it.
CFifo::~CFifo() {
    if (lock_) lock_->lock();
    if (lock_) lock_->unlock();
}

// A shared ring's other process owns one of the positions; a value outside must not lead out of the ring here.
uint32_t CFifo::Load(const std::atomic<uint32_t>& position) const {
    const uint32_t value = position.load(std::memory_order_acquire);
    return value < capacity_ ? value : 0;
}

uint32_t CFifo::Moved(uint32_t position, uint32_t n) const {
    const uint64_t moved = uint64_t{position} + n;
    return static_cast<uint32_t>(moved >= capacity_ ? moved - capacity_ : moved);
}

uint32_t CFifo::Used() const {
    const uint32_t write = Load(header_->write), read = Load(header_->read);
    return write >= read ? write - read : write + capacity_ - read;
}

uint32_t CFifo::Free() const {
    const uint64_t taken = uint64_t{Used()} + header_->reserve.load(std::memory_order_relaxed) + 1;
    return taken < capacity_ ? static_cast<uint32_t>(capacity_ - taken) : 0;
}

void CFifo::CountEvent(int32_t bytes) {
    header_->events.fetch_add(1, std::memory_order_relaxed);
    header_->balance.fetch_add(bytes, std::memory_order_relaxed);
}

// --- Putting ---

int CFifo::BeginPut(Transfer& transfer, int n, bool discardOldest) {
    if (n <= 0) return 0;
    const uint32_t wanted = static_cast<uint32_t>(n);
    uint32_t free = Free();
    if (wanted > free) {
        const uint32_t over = wanted - free;
        if (discardOldest) {
            Discard(over);
            free = Free();
        }
        CountEvent(static_cast<int32_t>(over));
        if (reportOverruns_) DebugPrintf("OVERRUN %i '%s'- ", static_cast<int>(over), name_.c_str());
    }
    transfer.position = Load(header_->write);
    const uint32_t accepted = WholeFrames(std::min(wanted, free));
    if (discardOldest) transfer.first = static_cast<int>(WholeFrames(wanted - accepted));
    return static_cast<int>(accepted);
}

void CFifo::CopyIn(Transfer& transfer, const void* data, int n) {
    const auto* source = static_cast<const uint8_t*>(data);
    for (uint32_t left = static_cast<uint32_t>(n), k; left > 0; left -= k) {
        k = std::min(left, capacity_ - transfer.position);
        if (source) {
            memcpy(ring_ + transfer.position, source, k);
            source += k;
        } else {
            memset(ring_ + transfer.position, 0, k);
        }
        transfer.position = Moved(transfer.position, k);
    }
}

int CFifo::EndPut(const Transfer& transfer, int n) {
    if (n > 0) header_->write.store(transfer.position, std::memory_order_release);
    OnPut();
    return n;
}

int CFifo::Put(const void* data, int n, bool discardOldest) {
    Transfer transfer(*this);
    const int accepted = BeginPut(transfer, n, discardOldest);
    CopyIn(transfer, data ? static_cast<const uint8_t*>(data) + transfer.first : nullptr, accepted);
    return EndPut(transfer, accepted);
}

int CFifo::PutZeros(int n) {
    Transfer transfer(*this);
    const auto accepted = static_cast<int>(WholeFrames(std::min(static_cast<uint32_t>(std::max(n, 0)), Free())));
    transfer.position = Load(header_->write);
    CopyIn(transfer, nullptr, accepted);
    return EndPut(transfer, accepted);
}

// --- Getting ---

int CFifo::BeginGet(Transfer& transfer, int n, bool repeatOnUnderrun, bool isPeek) {
    if (n <= 0) return 0;
    const uint32_t used = Used();
    uint32_t wanted = static_cast<uint32_t>(n);
    transfer.position = Load(header_->read);
    if (wanted <= used) return static_cast<int>(WholeFrames(wanted));
    if (!repeatOnUnderrun) return static_cast<int>(WholeFrames(used));

    // The bytes before the waiting ones were delivered once already; they are repeated as far as the ring still has
    // them.
    if (!isPeek) CountEvent(static_cast<int32_t>(used - wanted));
    wanted = WholeFrames(std::min(wanted, capacity_ - 1));
    if (wanted > used) transfer.position = Moved(transfer.position, capacity_ - (wanted - used));
    return static_cast<int>(wanted);
}

void CFifo::CopyOut(Transfer& transfer, void* dest, int n) const {
    auto* target = static_cast<uint8_t*>(dest);
    for (uint32_t left = static_cast<uint32_t>(n), k; left > 0; left -= k) {
        k = std::min(left, capacity_ - transfer.position);
        if (target) {
            memcpy(target, ring_ + transfer.position, k);
            target += k;
        }
        transfer.position = Moved(transfer.position, k);
    }
}

int CFifo::EndGet(const Transfer& transfer, int n) {
    if (n > 0) header_->read.store(transfer.position, std::memory_order_release);
    totalGot_.fetch_add(static_cast<uint64_t>(n), std::memory_order_relaxed);
    OnGot();
    return n;
}

int CFifo::Get(void* dest, int n, bool repeatOnUnderrun) {
    Transfer transfer(*this);
    const int delivered = BeginGet(transfer, n, repeatOnUnderrun);
    CopyOut(transfer, dest, delivered);
    return EndGet(transfer, delivered);
}

int CFifo::Peek(void* dest, int n, bool repeatOnUnderrun) {
    Transfer transfer(*this);
    const int delivered = BeginGet(transfer, n, repeatOnUnderrun, true);
    CopyOut(transfer, dest, delivered);
    totalGot_.fetch_add(static_cast<uint64_t>(delivered), std::memory_order_relaxed);
    OnGot();
    return delivered;
}

void CFifo::Discard(uint32_t n) {
    // A frame that is only partly in the way goes whole.
    const uint32_t frames = (n + frameBytes_ - 1) / frameBytes_;
    const uint32_t step =
        WholeFrames(static_cast<uint32_t>(std::min(uint64_t{frames} * frameBytes_, uint64_t{Used()})));
    header_->read.store(Moved(Load(header_->read), step), std::memory_order_release);
}

void CFifo::Skip(int n) {
    if (n <= 0) return;
    Transfer transfer(*this);
    Discard(static_cast<uint32_t>(n));
    OnGot();
}

// --- Starting anew ---

void CFifo::Reset() {
    Transfer transfer(*this);
    memset(ring_, 0, capacity_);
    header_->events = 0;
    header_->balance = 0;
    header_->write = 0;
    header_->read = 0;
    header_->reserve = 0;
    totalGot_ = 0;
}

void CFifo::CreateLock() {
    if (lock_) return;
    lock_ = std::make_unique<std::recursive_mutex>();
    platform::InheritPriority(*lock_);
}

// --- Idle: no program switches these on ---

int CFifo::GetNewest(void* dest, int n) {
    Transfer transfer(*this);
    if (n <= 0 || Used() < static_cast<uint32_t>(n)) return 0;
    transfer.position = Moved(Load(header_->write), capacity_ - static_cast<uint32_t>(n));
    CopyOut(transfer, dest, n);
    return n;
}

void CFifo::MoveTo(CFifo& other) {
    std::vector<uint8_t> chunk(16384);
    while (const int n = Get(chunk.data(), static_cast<int>(chunk.size()))) other.Put(chunk.data(), n, true);
}

int CFifo::ComputeNewSize(const CFifo* fifo, int wanted, bool force, int granularity) {
    if (force) return wanted;
    const int64_t present = fifo ? fifo->GetSize() : 0;
    if (present >= wanted && present <= int64_t{wanted} * 4) return 0;
    const int64_t step = std::max(granularity, 1);
    const int64_t size = step + int64_t{wanted} * 12 / 10;
    return static_cast<int>(std::min<int64_t>(size, INT32_MAX) / step * step);
}

void CFifo::ResetTotals() {
    totalGot_ = 0;
}

void CFifo::UseMemory(CFifoHeader& header, uint8_t* ring, uint32_t capacity) {
    header_ = &header;
    ring_ = ring;
    capacity_ = capacity;
}
