#include "nfcommonlib/data/buffers/Fifo.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/InheritPriority.h"
#include "platform/threads/NamedObjects.h"

namespace {

// The block: 32-bit little-endian words at these offsets, then the ring, then spare bytes. Programs of different age
// share it, so it never changes.
enum HeaderOffset : int {
    kEvents = 0,
    kBalance = 4,  // signed
    kStart = 8,
    kEnd = 12,
    kWrite = 16,
    kRead = 20,
    kUserValue = 24,
    kReserve = 28,  // bytes held back from the free space
    kCapacity = 32,
    kSpare = 36,
    kSkipPending = 40,
    kHeaderBytes = 176,
};
constexpr int kSpareBytes = 8;

}  // namespace

struct CFifo::Shared {
    platform::CSharedSection section;
    platform::CNamedMutex mutex;  // held open for programs that look for it; nobody locks it
    platform::CNamedEvent getEvent;
    platform::CNamedEvent putEvent;
};

CFifo::CFifo(int size, int userValue, SharedKind kind, const char* sharedName) {
    const uint32_t capacity = static_cast<uint32_t>(std::max(size, 0)) + 1;
    const size_t blockBytes = size_t{kHeaderBytes} + capacity + kSpareBytes;
    if (kind == SharedKind::Heap) {
        heap_ = std::make_unique<uint32_t[]>((blockBytes + 3) / 4);
        block_ = heap_.get();
    } else if (!OpenShared(blockBytes, kind, sharedName ? sharedName : "")) {
        return;
    }
    ring_ = static_cast<uint8_t*>(static_cast<void*>(block_)) + kHeaderBytes;
    if (kind == SharedKind::Open) return;
    capacity_ = capacity;
    Word(kUserValue) = static_cast<uint32_t>(userValue);
    Word(kStart) = 0;
    Word(kEnd) = capacity;
    Reset();
    Word(kCapacity) = capacity;  // last: from here on others may open it
}

CFifo::~CFifo() {
    if (lock_) lock_->lock();
    if (lock_) lock_->unlock();
}

bool CFifo::OpenShared(size_t blockBytes, SharedKind kind, const std::string& name) {
    shared_ = std::make_unique<Shared>();
    platform::CSharedSection& section = shared_->section;
    const std::string sectionName = "CFifo_Mapping_" + name;
    if (kind == SharedKind::Open && !section.Open(sectionName)) {
        DebugPrintf("Could not open file-mapping object.\n");
    } else if (kind == SharedKind::Create && !section.Create(sectionName, blockBytes)) {
        DebugPrintf("Could not create file-mapping object.\n");
    }
    if (!shared_->mutex.Create("CFifo_Mutex_" + name)) DebugPrintf("Could not create mutex object.\n");
    if (!shared_->getEvent.Create("CFifo_GetEvent_" + name)) DebugPrintf("Could not create GetEvent object.\n");
    if (!shared_->putEvent.Create("CFifo_PutEvent_" + name)) DebugPrintf("Could not create PutEvent object.\n");
    if (!section.GetData()) return false;

    // Another program made the section: what its header says must fit into what is mapped here.
    block_ = static_cast<uint32_t*>(static_cast<void*>(section.GetData()));
    size_t neededBytes = blockBytes;
    if (kind == SharedKind::Open) {
        const bool hasHeader = section.GetSize() >= kHeaderBytes;
        const uint32_t capacity = hasHeader ? Word(kCapacity).load() : 0;
        neededBytes = size_t{kHeaderBytes} + capacity;
        if (capacity == 0 || capacity > INT32_MAX || Word(kStart) != 0 || Word(kEnd) != capacity)
            neededBytes = SIZE_MAX;
        capacity_ = capacity;  // the header may say something else next time
    }
    if (section.GetSize() >= neededBytes) return true;
    DebugPrintf("File Mapping Error %i   %s   (size: %i)\n", platform::kErrorInvalidParameter,
                platform::ErrorText(platform::kErrorInvalidParameter).c_str(), static_cast<int>(section.GetSize()));
    block_ = nullptr;
    return false;
}

std::atomic_ref<uint32_t> CFifo::Word(int offset) const {
    return std::atomic_ref<uint32_t>(block_[offset / 4]);
}

// The other process owns one of the positions; a value outside the ring must not lead out of it here.
uint32_t CFifo::LoadPosition(int offset) const {
    const uint32_t position = Word(offset).load(std::memory_order_acquire);
    return position < capacity_ ? position : 0;
}

uint32_t CFifo::Moved(uint32_t position, uint32_t n) const {
    const uint64_t moved = uint64_t{position} + n;
    return static_cast<uint32_t>(moved >= capacity_ ? moved - capacity_ : moved);
}

uint32_t CFifo::Used() const {
    const uint32_t write = LoadPosition(kWrite), read = LoadPosition(kRead);
    return write >= read ? write - read : write + capacity_ - read;
}

uint32_t CFifo::Free() const {
    const uint64_t taken = uint64_t{Used()} + Word(kReserve).load(std::memory_order_relaxed) + 1;
    return taken < capacity_ ? static_cast<uint32_t>(capacity_ - taken) : 0;
}

int CFifo::GetUsed() const {
    return block_ ? static_cast<int>(Used()) : 0;
}
int CFifo::GetFree() const {
    return block_ ? static_cast<int>(Free()) : 0;
}
int CFifo::GetEvents() const {
    return block_ ? static_cast<int>(Word(kEvents).load(std::memory_order_relaxed)) : 0;
}
int CFifo::GetBalance() const {
    return block_ ? static_cast<int>(Word(kBalance).load(std::memory_order_relaxed)) : 0;
}

void CFifo::CountEvent(int32_t bytes) {
    Word(kEvents).fetch_add(1, std::memory_order_relaxed);
    Word(kBalance).fetch_add(static_cast<uint32_t>(bytes), std::memory_order_relaxed);
}

void CFifo::SignalPut() {
    if (shared_) shared_->putEvent.Set();
}

void CFifo::SignalGet() {
    if (shared_) shared_->getEvent.Set();
}

int CFifo::BeginPut(Transfer& transfer, int n, bool discardOldest) {
    if (!block_ || n <= 0) return 0;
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
    transfer.position = LoadPosition(kWrite);
    return static_cast<int>(WholeFrames(std::min(wanted, free)));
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
    if (!block_) return 0;
    if (n > 0) Word(kWrite).store(transfer.position, std::memory_order_release);
    totalPut_.fetch_add(static_cast<uint64_t>(n), std::memory_order_relaxed);
    SignalPut();
    return n;
}

int CFifo::Put(const void* data, int n, bool discardOldest) {
    Transfer transfer(*this);
    const int accepted = BeginPut(transfer, n, discardOldest);
    CopyIn(transfer, data, accepted);
    return EndPut(transfer, accepted);
}

int CFifo::PutZeros(int n) {
    if (!block_ || n <= 0) return 0;
    Transfer transfer(*this);
    const uint32_t accepted = WholeFrames(std::min(static_cast<uint32_t>(n), Free()));
    transfer.position = LoadPosition(kWrite);
    CopyIn(transfer, nullptr, static_cast<int>(accepted));
    Word(kWrite).store(transfer.position, std::memory_order_release);
    SignalPut();
    return static_cast<int>(accepted);
}

int CFifo::BeginGet(Transfer& transfer, int n, bool repeatOnUnderrun, bool isPeek) {
    if (!block_ || n <= 0) return 0;
    const uint32_t used = Used();
    uint32_t wanted = static_cast<uint32_t>(n);
    transfer.position = LoadPosition(kRead);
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
    if (!block_) return 0;
    if (n > 0) Word(kRead).store(transfer.position, std::memory_order_release);
    totalGot_.fetch_add(static_cast<uint64_t>(n), std::memory_order_relaxed);
    SignalGet();
    return n;
}

int CFifo::Get(void* dest, int n, bool repeatOnUnderrun) {
    Transfer transfer(*this);
    const int delivered = BeginGet(transfer, n, repeatOnUnderrun);
    CopyOut(transfer, dest, delivered);
    return EndGet(transfer, delivered);
}

int CFifo::Peek(void* dest, int n, bool repeatOnUnderrun) {
    if (!block_) return 0;
    Transfer transfer(*this);
    const int delivered = BeginGet(transfer, n, repeatOnUnderrun, true);
    CopyOut(transfer, dest, delivered);
    totalGot_.fetch_add(static_cast<uint64_t>(delivered), std::memory_order_relaxed);
    SignalGet();
    return delivered;
}

int CFifo::GetNewest(void* dest, int n) {
    if (!block_ || n <= 0) return 0;
    Transfer transfer(*this);
    if (Used() < static_cast<uint32_t>(n)) return 0;
    transfer.position = Moved(LoadPosition(kWrite), capacity_ - static_cast<uint32_t>(n));
    CopyOut(transfer, dest, n);
    return n;
}

void CFifo::Discard(uint32_t n) {
    // A frame that is only partly in the way goes whole.
    const uint32_t frames = (n + frameBytes_ - 1) / frameBytes_;
    const uint32_t step =
        WholeFrames(static_cast<uint32_t>(std::min(uint64_t{frames} * frameBytes_, uint64_t{Used()})));
    Word(kRead).store(Moved(LoadPosition(kRead), step), std::memory_order_release);
}

void CFifo::Skip(int n) {
    if (!block_ || n <= 0) return;
    Transfer transfer(*this);
    Discard(static_cast<uint32_t>(n));
    SignalGet();
}

void CFifo::Reset() {
    if (!block_) return;
    Transfer transfer(*this);
    memset(ring_, 0, capacity_);
    for (int offset : {kWrite, kRead, kReserve, kEvents, kBalance, kSpare, kSkipPending}) Word(offset) = 0;
    ResetTotals();
}

void CFifo::ResetTotals() {
    Transfer transfer(*this);
    totalPut_ = 0;
    totalGot_ = 0;
}

void CFifo::CreateLock() {
    if (lock_) return;
    lock_ = std::make_unique<std::recursive_mutex>();
    platform::InheritPriority(*lock_);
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
