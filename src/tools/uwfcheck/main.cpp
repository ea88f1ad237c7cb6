// Uwfcheck: tells whether the system disk forgets all changes at the next start. For scripts it then ends with 1.

#include "platform/system/SystemInfo.h"
#include "platform/text/Console.h"

int main() {
    using State = platform::WriteFilterState;
    const State state = platform::ReadWriteFilterState();
    platform::WriteStandardOutput(state == State::Enabled    ? "UWF is enabled\n"
                                  : state == State::Disabled ? "UWF is disabled\n"
                                                             : "UWF is not present\n");
    return state == State::Enabled ? 1 : 0;
}
