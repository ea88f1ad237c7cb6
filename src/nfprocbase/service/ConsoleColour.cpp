#include "nfprocbase/service/ConsoleColour.h"

#include "platform/system/ServiceLink.h"
#include "platform/text/Console.h"

namespace {

constexpr uint32_t kConsoleWaitMs = 1000;

void SetColour(const char* code) {
    if (platform::HasColourTerminal()) (void)platform::WriteConsole(code, kConsoleWaitMs);
}

}  // namespace

void CConsoleColour::SetError() {
    SetColour("\033[31m");
}
void CConsoleColour::SetWarning() {
    SetColour("\033[33m");
}
void CConsoleColour::SetNormal() {
    SetColour("\033[0m");
}
