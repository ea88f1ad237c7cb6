// A main program for the watchdog's tests: watchdog_patient TITLE ACT... Once it has been greeted it sends the commands
// whose numbers are given (a recovery entry's number stands for that command), or does what a word says.

#include <string>
#include <vector>

#include "newframeworklib/appliance/NfRackmount.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"

int main() {
    constexpr uint32_t kLongestLifeMs = 60000;
    const std::vector<std::string> arguments = platform::CurrentArguments();
    const platform::TickMs startTick = platform::TickCount();
    const auto isInTime = [&] { return platform::TickCount() - startTick < kLongestLifeMs; };
    CNfRackmount link;
    link.Connect(nullptr, arguments.at(1));
    while (!link.IsSupervised() && isInTime()) platform::ServeWindowMessages(100);

    for (size_t i = 2; i < arguments.size(); ++i) {
        if (arguments[i] == "hang") {
            platform::SleepMs(kLongestLifeMs);
        } else if (arguments[i] == "serve") {
            while (isInTime()) platform::ServeWindowMessages(100);
        } else {
            using Command = CNfRackmount::Command;
            const int number = std::stoi(arguments[i]);
            link.Connect(nullptr, arguments[1]);
            link.SendWatchdogCommand(number > 100 ? Command::RunRecovery : static_cast<Command>(number), number);
        }
    }
    return 0;
}
