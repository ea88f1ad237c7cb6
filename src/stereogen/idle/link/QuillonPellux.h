#pragma once

#include <cstdint>
#include <string_view>

// The settings of a codec go by number. Those whose meaning the generator needs to know have a name too.
namespace UserSettings {
enum class IntegerSetting {
    kBitRate = 0,    // kbit/s
    kRateLimit = 2,  // bytes a second; 0 is none
    kDataPackets = 3,
    kRepairPackets = 4,  // sent for every kDataPackets
    kMode = 6,
    k10 = 10,
    k19 = 19,
    k20 = 20
};
enum class BooleanSetting { kUseKey = 6, k7 = 7, kRefresh = 14, kHighMode = 16, kHighModeOption = 17 };
enum class FloatSetting { k5 = 5, k8 = 8 };
enum class StringSetting { kKey = 1, kSecondKey = 2, k3 = 3 };
}  // namespace UserSettings

namespace InternalSettings {
enum class IntegerSetting { kCompositeRate = 0 };  // Hz
}

// A codec that carries the composite over IP. It gets the parts of the composite, and its receivers put them together:
//
//     (left + right) / 2 + (left - right) / 2 * sin 2p + quadrature * cos 2p + level * sin p + 2 * rds * sin 3p
//
// where p is the pilot's phase, and 1 is 100 % modulation.
//
// All operations behind initialize come from audio threads, one at a time, and may neither wait nor allocate.
class QuillonPellux {
public:
    // At the composite's rate.
    struct Parts {
        const float *left, *right, *rds, *quadrature;
        float pilot_phase;  // of the first sample, in cycles from 0 to 1
        float pilot_level;
        int count;
    };

    virtual ~QuillonPellux() = default;

    virtual void initialize() = 0;  // throws when memory or threads are missing

    virtual void setSetting(UserSettings::IntegerSetting setting, int32_t value) = 0;
    virtual void setSetting(UserSettings::BooleanSetting setting, bool value) = 0;
    virtual void setSetting(UserSettings::FloatSetting setting, float value) = 0;
    virtual void setSetting(UserSettings::StringSetting setting, std::string_view value) = 0;
    virtual void setInternalSetting(InternalSettings::IntegerSetting setting, int32_t value) = 0;
    virtual std::string_view getSetting(UserSettings::StringSetting setting) const = 0;
    virtual void resetAverageBitrate() = 0;

    // Returns a handle, which is negative on failure. An empty interface is any.
    virtual int addDestination(std::string_view host, std::string_view port, std::string_view interface, bool on) = 0;
    virtual void removeDestination(int handle) = 0;

    virtual bool feedDemodulatedAudio(const Parts& parts) = 0;  // false when they had to be dropped
};
