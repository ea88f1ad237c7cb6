#pragma once

#include <string>
#include <string_view>

#include "platform/system/MessageWindow.h"

// What programs with a window do with the console of DebugPrintf.h. For the thread that starts and ends the program.

bool OpenDebugConsole(const char* title, int x, int y);

// --- Idle: no shipped program uses the rest; DebugPrintf does what they need ---

void SetDebugConsoleCloseDelay(int seconds);  // time to read the last lines
void DestroyDebugConsole();

// None where the console is the terminal that the program was started in.
platform::WindowHandle GetDebugConsoleWindow();

// Debug prints are appended to this file too, between a line for the start and one for the end.
void StartConsoleLogFile(const std::string& path);
void StopConsoleLogFile();

// To the console alone, as they are.
void DebugConsoleWrite(std::string_view text);
void DebugConsoleWriteWide(std::u16string_view text);
