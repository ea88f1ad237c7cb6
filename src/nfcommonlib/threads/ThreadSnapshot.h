#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

// Names for threads that other libraries start: take a snapshot before the call that may start some, and one after it.

struct ThreadListEntry {
    uint32_t threadId = 0;
    uint32_t ownerProcessId = 0;
    int basePriority = 0;
    int deltaPriority = 0;
    uint32_t flags = 0;
    std::string name;
};

// Replaces the name that the thread had.
void RegisterExternalThreadName(uint32_t threadId, const std::string& name);

// The threads of a process with their registered names. False, and an empty list, when they cannot be read.
[[nodiscard]] bool ListProcessThreads(uint32_t processId, std::vector<ThreadListEntry>& out);

// Threads that begin between the two calls get the name. Other snapshots wait until the end.
void ThreadSnapshotBegin(const char* name);
void ThreadSnapshotEnd();

class CListProcessThreadSnapshot {
public:
    void Begin(const char* name);
    void End();

private:
    CSimpleMutex mutex_{"CListProcessThreadSnapshot::pMutex"};
    std::string name_;
    std::vector<ThreadListEntry> before_;
    bool isValid_ = false;
};
