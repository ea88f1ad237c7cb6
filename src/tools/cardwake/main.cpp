// Cardwake [delayed_start]: lights the appliance's display and switches the processor card's watchdog off, for the time
// in which no engine feeds it. Ends with 0 when the card was found, whatever it made of the commands.

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/system/Process.h"
#include "serialcommdev/link/CardWake.h"

int main() {
    using namespace serialcommdev;
    SetThreadFaultHook([](const char*, const char*, const char*) { platform::EndProcess(1); });
    std::vector<std::string> commands = {"l 0\r", "p\r", "w\r"};
    if (HasOption(JoinCommandLine(platform::CurrentArguments()), "delayed_start")) commands.emplace_back("x\r");
    return WakeCard(kProcessorCardPort, kCardMode, commands) ? 0 : 1;
}
