#pragma once

#include <cstdint>
#include <string_view>

// The terminal or journal behind the standard error output, and the standard output. Texts are Windows-1252.
namespace platform {

// Waits at most this long for a terminal or pipe that takes nothing; false when the text, or its rest, was dropped.
[[nodiscard]] bool WriteConsole(std::string_view text, uint32_t timeoutMs);

void WriteStandardOutput(std::string_view text);

// The title of the window, where the console is a terminal.
void SetConsoleTitle(std::string_view title);

}  // namespace platform
