#pragma once

#include <cstdint>
#include <string_view>

// What a program prints for people: to the terminal, pipe or journal behind its standard outputs. Texts are
// Windows-1252. Developers' messages go through DebugPrintf, which ends here too.
namespace platform {

enum class ConsoleStream { Output, Error };

// For a program at work. A reader that hangs, as a terminal does after Ctrl+S, holds it up once, for 100 ms; then texts
// are dropped until he goes on, and is told how many. Any thread.
void WriteConsole(std::string_view text, ConsoleStream stream = ConsoleStream::Error);

// For the answer of a command, which ends after it: waits as long as its reader likes.
void WriteStandardOutput(std::string_view text);
void WriteStandardError(std::string_view text);

// The title of the window, where the console is a terminal.
void SetConsoleTitle(std::string_view title);

// What the others are made of: bytes as they are, safe in a signal handler. Waits at most this long in all; false when
// they, or the rest of them, were dropped.
[[nodiscard]] bool WriteConsoleBytes(std::string_view bytes, ConsoleStream stream, uint32_t timeoutMs);

}  // namespace platform
