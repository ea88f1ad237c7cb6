#pragma once

#include <atomic>

// Priorities of the threads that serve remote connections, and how their links compress. The application sets them
// before it starts its servers.
struct CServerThreadSettings {
    std::atomic<int> networkPriority{0};    // accepting, updating, receiving after the login
    std::atomic<int> transportPriority{0};  // receiving and sending packages
    std::atomic<int> audioServerPriority{0};
    std::atomic<bool> compression{true};
    std::atomic<int> compressionLevel{1};
};

inline CServerThreadSettings serverThreadSettings;
