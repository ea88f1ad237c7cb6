#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

class CVirtualPreset_file;
class CVirtualPreset_section;

// Sees to it that the option file names a sound device, so that a new system is on the air before anybody has set it
// up: the best sound card that opens, with its channels in the order of ours as far as they go. A device that was
// chosen before stays, be it absent or "Disabled", unless the command line wants another.
//
// The simulated device only ever stands in, for one run: the file does not keep it, and the next start looks for a
// card again or goes back to the one that the file names.
class CDeviceChoice {
public:
    struct Wishes {
        std::string device;  // empty: none
        // The device's output for the composite, from 1; what it carried gives way. 0: all in their usual order.
        std::optional<int> compositeOutput;
    };

    // Before the device block reads its settings. The drivers are those that are installed.
    void Apply(CVirtualPreset_file& options, const Wishes& wishes, const std::vector<std::string>& drivers);
    void RemoveStandIn();                                // after it has read them, before the file is saved
    bool HasFoundCard() const { return hasFoundCard_; }  // false when nobody has chosen a device, and no card opens

private:
    void Write(const std::string& key, const std::string& value);

    CVirtualPreset_section* section_ = nullptr;
    bool isStandIn_ = false, hasFoundCard_ = true;
    std::vector<std::pair<std::string, std::optional<std::string>>> displaced_;  // keys, and what the file had
};
