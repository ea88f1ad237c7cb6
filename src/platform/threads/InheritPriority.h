#pragma once

#include <mutex>

namespace platform {

// For locks that audio threads share with others: while one of them waits, the holder runs with its priority, so that a
// busy machine cannot keep it from letting go. Before the first use.
void InheritPriority(std::mutex& mutex);
void InheritPriority(std::recursive_mutex& mutex);

}  // namespace platform
