#pragma once

#include <cstdarg>

// printf for developers and service staff. It writes nowhere until an output is switched on: the console, the standard
// output, or a callback (the TCP debug console). Any thread may print; those of the audio only what should never
// happen, since an output that is on may lock and allocate. A text is cut to 1023 characters.

// Does not even format when no output is on.
void DebugPrintf(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
void DebugPrintV(const char* fmt, va_list args) __attribute__((format(printf, 1, 0)));
// Adds the line feed.
void DebugPrintLine(const char* fmt, ...) __attribute__((format(printf, 1, 2)));

// The callback runs on the printing thread and gets the bytes as they were printed. Null switches it off. Returns the
// one before.
using DebugPrintCallback = void (*)(const char* text, int length);
DebugPrintCallback SetDebugPrintCallback(DebugPrintCallback callback);
void SetDebugPrintStdout(bool on);

// The console of the process, opened by the thread that starts the program. Position and size count only where the
// system opens a window for it. With the threaded form a thread of its own writes, and standard output then stays
// silent. A second call keeps the first console. What a hanging reader costs, platform/text/Console.h tells.
void CreateDebugConsole(const char* name, int x, int y, int cx = -1, int cy = -1);
void CreateThreadedDebugConsole(const char* name, int x, int y, int cx = -1, int cy = -1);

// --- Idle: no program switches these on ---

bool HasDebugConsole();
void CloseDebugConsole();
