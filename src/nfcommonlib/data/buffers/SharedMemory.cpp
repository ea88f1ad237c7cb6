#include "nfcommonlib/data/buffers/SharedMemory.h"

#include <algorithm>
#include <atomic>
#include <string>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

// The block: a 32-bit word with the size of the whole, the data, four spare bytes.
constexpr size_t kSizeWordBytes = 4;
constexpr size_t kOverheadBytes = 8;

}  // namespace

CSharedMemory::CSharedMemory(int size, SharedKind kind, const char* name) {
    const size_t blockBytes = static_cast<size_t>(std::max(size, 0)) + kOverheadBytes;
    uint32_t* block = nullptr;
    if (kind == SharedKind::Heap) {
        heap_.resize((blockBytes + 3) / 4);
        block = heap_.data();
    } else {
        if (!OpenSection(blockBytes, kind, name)) return;
        block = static_cast<uint32_t*>(static_cast<void*>(section_.GetData()));
    }
    std::atomic_ref<uint32_t> sizeWord(*block);
    size_t totalBytes = blockBytes;
    if (kind == SharedKind::Open) {
        totalBytes = sizeWord;
        if (totalBytes < blockBytes || totalBytes > section_.GetSize()) return;
    } else {
        sizeWord = static_cast<uint32_t>(blockBytes);
    }
    data_ = static_cast<uint8_t*>(static_cast<void*>(block)) + kSizeWordBytes;
    size_ = static_cast<int>(totalBytes - kOverheadBytes);
}

// Names visible to all sessions come first; a program without the right to make them falls back to its own session.
bool CSharedMemory::OpenSection(size_t blockBytes, SharedKind kind, const std::string& name) {
    for (const char* prefix : {"Global", "Local"}) {
        const std::string sectionName = std::string(prefix) + "\\SharedMemory_" + name;
        const bool found =
            kind == SharedKind::Create ? section_.Create(sectionName, blockBytes) : section_.Open(sectionName);
        if (!found) continue;
        if (section_.GetSize() < blockBytes) return false;
        const bool hasMutex = mutex_.Create(sectionName + "_mutex");
        if (kind == SharedKind::Open)
            DebugPrintf(hasMutex ? "CSharedMemory::Created Mutex.\n"
                                 : "CSharedMemory::Could not create mutex object.\n");
        else if (!hasMutex)
            DebugPrintf("Could not create mutex object.\n");
        return true;
    }
    if (kind == SharedKind::Create) DebugPrintf("CSHAREDMEMORY_IPC_SERVER Could not create file-mapping object.\n");
    return false;
}

CSharedMemory::~CSharedMemory() {
    // Waits for whoever is using the block in this process.
    if (Lock()) Unlock();
}

uint8_t* CSharedMemory::Lock() {
    if (data_ && mutex_.IsOpen()) mutex_.Lock();
    return data_;
}

void CSharedMemory::Unlock() {
    if (data_ && mutex_.IsOpen()) mutex_.Unlock();
}
