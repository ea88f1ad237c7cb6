#pragma once

#include <cstdarg>
#include <string>

// printf for developers and service staff. It writes nowhere until an output is switched on: the console, the standard
// output, an append file, or a callback (the TCP debug console). Any thread may print. A text is cut to 1023
// characters.

using DebugPrintCallback = void (*)(const char* text, int length);

// Does not even format when no output is on.
void DebugPrintf(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
void DebugPrintV(const char* fmt, va_list args) __attribute__((format(printf, 1, 0)));
// Adds the line feed.
void DebugPrintLine(const char* fmt, ...) __attribute__((format(printf, 1, 2)));

// The callback runs on the printing thread and gets the bytes as they were printed. None switches it off.
void SetDebugPrintCallback(DebugPrintCallback callback);
void SetDebugPrintStdout(bool on);
// Every text is also appended to this file; an empty path ends that.
void SetDebugPrintFile(const std::string& path);

// The console of the process. Position and size count only where the system opens a window for it. With the threaded
// form a thread of its own writes, and standard output then stays silent. A second call keeps the first console. What a
// reader costs who hangs, platform/text/Console.h tells.
bool CreateDebugConsole(const char* name, int x, int y, int cx, int cy);
bool CreateThreadedDebugConsole(const char* name, int x, int y, int cx, int cy);
bool HasDebugConsole();
