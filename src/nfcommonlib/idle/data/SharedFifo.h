#pragma once

#include <memory>
#include <string>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "platform/threads/NamedObjects.h"

// Idle; programs share memory through CSharedMemory (data/buffers/SharedMemory.h). A FIFO in a named section, between
// two processes. A lock works inside this process only. One that opens a section that doesn't exist, or is damaged, has
// no room and holds nothing.
class CSharedFifo final : public CFifo {
public:
    static std::unique_ptr<CSharedFifo> Create(const std::string& name, int size, int userValue = 0);
    static std::unique_ptr<CSharedFifo> Open(const std::string& name);

private:
    explicit CSharedFifo(const std::string& name);
    void OnPut() override { putEvent_.Set(); }
    void OnGot() override { getEvent_.Set(); }
    void UseSection(uint32_t capacity);

    platform::CSharedSection section_;
    platform::CNamedMutex mutex_;  // held open for programs that look for it; nobody locks it
    platform::CNamedEvent getEvent_, putEvent_;
};
