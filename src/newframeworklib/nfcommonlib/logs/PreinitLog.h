#pragma once

#include <string>

#include "platform/Clock.h"
#include "platform/File.h"

// Traces of the first steps of a program, before its logs exist. Off unless the program is built with a path for it.
struct PreinitLogRecord {
    platform::SystemTime startTime;  // of the process, local
    std::string path;
    platform::CFile file;
    bool enabled = false;
};

void PreinitLog(const char* format, ...) __attribute__((format(printf, 1, 2)));
const PreinitLogRecord& GetPreinitLog();
