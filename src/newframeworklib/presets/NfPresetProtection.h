#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"

class CNfBuilder;

// Lets an operator give presets away whose settings others can use but not see. A preset saved with protection is
// encrypted with the password of the core. While such a one is loaded its values are neither shown, sent nor changed,
// until somebody enters the password.
//
// The declaring block owns this object, the tree its parameters.
class CNfPresetProtection : public CNfParameterCallback {
public:
    void AddParameters(CNfBuilder* builder);  // for the current core

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPresetProtection"; }

    // For the preset manager.
    bool IsProtectionWanted() const;  // the next save is to be protected
    std::string GetPassword() const;
    void SetLocked(bool locked);  // before the values of a protected preset are set, and after those of any other
    // Whether the backup preset holds values that are hidden now: it may also be what the preset was saved from.
    bool IsBackupLocked() const;

private:
    void OnProtect();
    void OnPassword(bool isLoaded);
    void OnUnlock();

    CNfBuilder* tree_ = nullptr;
    int instance_ = 0, core_ = 0;
    CNfParameter *protect_ = nullptr, *locked_ = nullptr, *passwordEntry_ = nullptr, *unlockEntry_ = nullptr;
    std::atomic<bool> isLocked_{false};
    mutable std::mutex lock_;
    std::string password_;
    uint32_t lastWrongTime_ = 0;  // tick count, 0: none
};
