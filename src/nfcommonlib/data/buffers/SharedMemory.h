#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "nfcommonlib/data/buffers/SharedKind.h"
#include "platform/threads/NamedObjects.h"

// A block of bytes with a lock that two processes can share by name. Every access stands between Lock and Unlock.
class CSharedMemory {
public:
    // An opened block keeps the size that its creator gave it; it is refused when that is less than size.
    CSharedMemory(int size, SharedKind kind, const char* name);
    ~CSharedMemory();
    CSharedMemory(const CSharedMemory&) = delete;
    CSharedMemory& operator=(const CSharedMemory&) = delete;

    [[nodiscard]] uint8_t* Lock();  // the data, null when there is no block
    void Unlock();
    bool IsValid() const { return data_ != nullptr; }
    int GetSize() const { return size_; }

private:
    bool OpenSection(size_t blockBytes, SharedKind kind, const std::string& name);

    std::vector<uint32_t> heap_;
    platform::CSharedSection section_;
    platform::CNamedMutex mutex_;
    uint8_t* data_ = nullptr;
    int size_ = 0;
};
