#pragma once

#include <string>

#include "platform/threads/Clock.h"

// Traces of the first steps of a program, before its logs exist. Off unless the program starts it, as a build that
// hunts a fault of the start-up does.
struct PreinitLogRecord {
    platform::SystemTime startTime;  // of the process, local
    std::string path;                // empty: off
};

void StartPreinitLog(const std::string& path);  // before other threads run
void PreinitLog(const char* format, ...) __attribute__((format(printf, 1, 2)));
const PreinitLogRecord& GetPreinitLog();
