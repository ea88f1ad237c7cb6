#pragma once

#include <functional>
#include <optional>
#include <string>

// What backup, update and recovery ask of the process host. Any thread.
struct CNfPbUpkeepCalls {
    std::function<void()> saveState;
    std::function<void(bool isHeld)> holdSaving;  // files that were just restored must not be overwritten
    std::function<void()> forgetStartTimes;       // the restart that follows is no sign of trouble
    std::function<void()> restart;                // forgets them too, and saves nothing by itself
    // True when the appliance's watchdog runs this engine: the engine then ends, and the watchdog installs the package.
    std::function<bool()> handUpdateToWatchdog = [] { return false; };
    // The present text of a settings file that the disk refuses; none of any other.
    std::function<std::optional<std::string>(const std::string& name)> getUnsavedText = [](const std::string&) {
        return std::nullopt;
    };
};
