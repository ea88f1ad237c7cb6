#pragma once

#include <string>
#include <string_view>

#include "platform/system/MessageWindow.h"

// Idle; threads/DebugPrintf.h is what runs. More about the console that it opens, for the thread that starts and ends
// the program.

void OpenDebugConsole(const char* title, int x, int y);
void SetDebugConsoleCloseDelay(int seconds);  // time to read the last lines
void DestroyDebugConsole();

// None where the console is the terminal that the program was started in.
platform::WindowHandle GetDebugConsoleWindow();

// Debug prints are appended to this file too, between a line for the start and one for the end. It takes the place of
// the present print callback, which it calls, until it stops.
void StartConsoleLogFile(const std::string& path);
void StopConsoleLogFile();

// To the console alone, as they are.
void DebugConsoleWrite(std::string_view text);
void DebugConsoleWriteWide(std::u16string_view text);
