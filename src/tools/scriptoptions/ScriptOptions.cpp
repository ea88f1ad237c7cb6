#include "scriptoptions/ScriptOptions.h"

#include <algorithm>
#include <vector>

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "platform/system/Process.h"

namespace scriptoptions {

std::string GetScriptOptions() {
    std::vector<std::string> arguments = platform::CurrentArguments();
    for (std::string& argument : arguments) std::ranges::replace(argument, '"', '\'');
    return StripFirstOption(JoinCommandLine(arguments));
}

}  // namespace scriptoptions
