#include "nfprocbase/service/ConsoleColour.h"

#include "platform/system/ServiceLink.h"
#include "platform/text/Console.h"

namespace {

void SetColour(const char* code) {
    if (platform::HasColourTerminal()) platform::WriteConsole(code);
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
