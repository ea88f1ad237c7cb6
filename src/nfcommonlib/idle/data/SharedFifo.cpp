#include "nfcommonlib/idle/data/SharedFifo.h"

#include <algorithm>
#include <new>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

constexpr int kSpareBytes = 8;

std::string SectionName(const std::string& name) {
    return "CFifo_Mapping_" + name;
}

CFifoHeader& HeaderOf(const platform::CSharedSection& section) {
    return *std::launder(reinterpret_cast<CFifoHeader*>(section.GetData()));
}

}  // namespace

CSharedFifo::CSharedFifo(const std::string& name) : CFifo(0) {
    if (!mutex_.Create("CFifo_Mutex_" + name)) DebugPrintf("Could not create mutex object.\n");
    if (!getEvent_.Create("CFifo_GetEvent_" + name)) DebugPrintf("Could not create GetEvent object.\n");
    if (!putEvent_.Create("CFifo_PutEvent_" + name)) DebugPrintf("Could not create PutEvent object.\n");
}

void CSharedFifo::UseSection(uint32_t capacity) {
    UseMemory(HeaderOf(section_), section_.GetData() + sizeof(CFifoHeader), capacity);
}

std::unique_ptr<CSharedFifo> CSharedFifo::Create(const std::string& name, int size, int userValue) {
    std::unique_ptr<CSharedFifo> fifo(new CSharedFifo(name));
    const uint32_t capacity = static_cast<uint32_t>(std::max(size, 0)) + 1;
    const size_t bytes = sizeof(CFifoHeader) + capacity + kSpareBytes;
    // An existing section keeps its size.
    if (!fifo->section_.Create(SectionName(name), bytes) || fifo->section_.GetSize() < bytes) {
        DebugPrintf("Could not create file-mapping object.\n");
        return fifo;
    }
    fifo->UseSection(capacity);
    CFifoHeader& header = HeaderOf(fifo->section_);
    header.userValue = static_cast<uint32_t>(userValue);
    header.start = 0;
    header.end = capacity;
    fifo->Reset();
    header.capacity = capacity;  // last: from here on others may open it
    return fifo;
}

std::unique_ptr<CSharedFifo> CSharedFifo::Open(const std::string& name) {
    std::unique_ptr<CSharedFifo> fifo(new CSharedFifo(name));
    if (!fifo->section_.Open(SectionName(name)) || fifo->section_.GetSize() < sizeof(CFifoHeader)) {
        DebugPrintf("Could not open file-mapping object.\n");
        return fifo;
    }
    // Another program made the section: what its header says must fit into what is mapped here, and may change later.
    const CFifoHeader& header = HeaderOf(fifo->section_);
    const uint32_t capacity = header.capacity;
    const bool isSound = capacity > 0 && capacity <= INT32_MAX && header.start == 0 && header.end == capacity;
    if (isSound && fifo->section_.GetSize() >= sizeof(CFifoHeader) + capacity) {
        fifo->UseSection(capacity);
    } else {
        DebugPrintf("File Mapping Error   (size: %i)\n", static_cast<int>(fifo->section_.GetSize()));
    }
    return fifo;
}

void CMultiFifo::CreateEx(int channels, int bytesPerChannel, const char* name, SharedKind kind,
                          const char* sharedName) {
    Create(channels, bytesPerChannel, name);
    if (!fifo_ || kind == SharedKind::Heap) return;
    const std::string section = sharedName ? sharedName : "";
    if (kind == SharedKind::Create) {
        ReplaceFifo(CSharedFifo::Create(section, channels * bytesPerChannel));
    } else {
        ReplaceFifo(CSharedFifo::Open(section));
    }
}
