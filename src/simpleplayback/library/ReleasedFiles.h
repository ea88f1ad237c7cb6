#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "platform/threads/Clock.h"

// Files that somebody is changing, and that must not be played meanwhile. An upload that breaks off is never reported,
// so a file also counts as free when its size has not changed for a while. The owner locks.
class CReleasedFiles {
public:
    static constexpr uint32_t kRestMs = 200000;  // longer than a file server waits for a client

    void Add(const std::string& path);
    void Remove(const std::string& path);
    bool Contains(const std::string& path);

private:
    struct Mark {
        platform::TickMs since = 0;
        uint64_t size = 0;
    };
    std::map<std::string, Mark> marks_;  // by the path in lower case
};
