#pragma once

#include <memory>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"

class CNfBuilder;
class CVirtualPreset_file;

// Lets an operator give presets away whose settings others can use but not see. A protected preset is stored encrypted
// with the password of the core; while it is loaded its values are neither shown, sent nor changed.
//
// The builder's tree owns the parameters, the declaring block this object.
class CNfPresetProtection : public CNfParameterCallback {
public:
    CNfPresetProtection();
    ~CNfPresetProtection() override;

    void AddParameters(CNfBuilder* builder);  // for the current core

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPresetProtection"; }

    // For the preset manager.
    bool IsProtectionWanted() const;  // the next save is to be protected
    std::string GetPassword() const;
    void SetLocked(bool locked);

private:
    struct Parameters;
    std::unique_ptr<Parameters> parameters_;
};

// The protected form of a preset section. The head items stay readable.
namespace NfProtectedPreset {

bool IsEncrypted(CVirtualPreset_file& file, const char* section);
// Moves the items of the section, but for the head, into its encrypted part; false when they are too large.
[[nodiscard]] bool Encrypt(CVirtualPreset_file& file, const char* section, const std::string& password);
// The reverse; false, and nothing changed, when the password is another or anything was tampered with.
[[nodiscard]] bool Decrypt(CVirtualPreset_file& file, const char* section, const std::string& password);

}  // namespace NfProtectedPreset
