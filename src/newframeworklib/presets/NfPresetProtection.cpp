#include "newframeworklib/presets/NfPresetProtection.h"

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/presets/NfProtectedPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kWaitAfterWrongMs = 1000;
constexpr uint32_t kAccessClass = 4;  // not on web pages

enum Id : int { kProtect, kLocked, kPassword, kUnlock };

constexpr NfRow kRows[] = {
    NfGroup("Prot", "Preset Protection|Preset Prot|Prot"),
    {.key = "pp_protected", .title = "Protect Preset|Protect", .control = nftoggle, .id = kProtect},
    {.key = "pp_locked",
     .title = "Preset Locked",
     .control = nftext,
     .max = 1,
     // Kept with the settings, or a restart would open every preset.
     .set = NfFlag::ReadOnly | NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset | NfFlag::KeepWithSettings,
     .clear = NfFlag::Visible,
     .id = kLocked},
    {.key = "pp_password",
     .title = "Preset Password",
     .control = nfedit,
     .type = nfstring,
     .set = NfFlag::xPreset,
     .id = kPassword,
     .editStyle = kNfEditPassword},
    {.key = "pp_unlock",
     .title = "Unlock Preset",
     .control = nfedit,
     .type = nfstring,
     .set = NfFlag::xPreset | NfFlag::NoSave | NfFlag::NoLoad,
     .id = kUnlock,
     .editStyle = kNfEditPassword},
};

}  // namespace

void CNfPresetProtection::AddParameters(CNfBuilder* builder) {
    tree_ = builder;
    CNfTableDeclarer(*builder, this)
        .BeforeAdd([](CNfParameter& parameter, const NfRow&, int) { parameter.accessBits = kAccessClass; })
        .Declare(kRows);
    protect_ = builder->FindParameterInCurrentCore("pp_protected");
    locked_ = builder->FindParameterInCurrentCore("pp_locked");
    passwordEntry_ = builder->FindParameterInCurrentCore("pp_password");
    unlockEntry_ = builder->FindParameterInCurrentCore("pp_unlock");
    instance_ = protect_->instance;
    core_ = protect_->core;
    builder->AssignPresetProtection(this);
}

void CNfPresetProtection::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isValue = kind == NfKind::Changed || kind == NfKind::ClientChanged || kind == NfKind::Loaded;
    if (!parameter || !isValue) return;
    switch (parameter->callbackId) {
        case kProtect:
            if (kind != NfKind::Loaded) OnProtect();  // the password is not loaded yet
            return;
        case kLocked:
            // Loaded with the settings, or set by somebody who has no business here.
            return SetLocked(kind == NfKind::Loaded ? locked_->GetValue() != 0 : isLocked_.load());
        case kPassword:
            return OnPassword(kind == NfKind::Loaded);
        case kUnlock:
            return OnUnlock();
        default:
            return;
    }
}

// Without a password nobody could ever open the preset again.
void CNfPresetProtection::OnProtect() {
    if (protect_->GetValue() == 0 || !GetPassword().empty() || isLocked_) return;
    protect_->SetValue(this, 0);
    CNfCoreDescriptor* const core = tree_->FindCoreDescriptor(instance_, core_);
    if (core && core->presetName) core->OnPresetNameChanged();  // the preset is as it was, and gets no mark
}

void CNfPresetProtection::OnPassword(bool isLoaded) {
    if (!isLoaded && isLocked_) {
        passwordEntry_->SetValueText(this, GetPassword());  // stays as it is until the preset is unlocked
        return;
    }
    {
        const std::lock_guard guard(lock_);
        password_ = passwordEntry_->GetValueText();
    }
    if (isLoaded) OnProtect();
    const CNfCoreDescriptor* const core = tree_->FindCoreDescriptor(instance_, core_);
    if (core && core->manager) core->manager->OnPasswordChanged();
}

void CNfPresetProtection::OnUnlock() {
    const std::string entered = unlockEntry_->GetValueText();
    if (entered.empty()) return;
    unlockEntry_->SetValueText(this, "");
    const uint32_t now = std::max(platform::TickCount(), 1U);
    bool isRight = false;
    {
        const std::lock_guard guard(lock_);
        const bool mustWait = lastWrongTime_ != 0 && now - lastWrongTime_ < kWaitAfterWrongMs;
        isRight =
            NfProtectedPreset::SameSecret(std::as_bytes(std::span(entered)), std::as_bytes(std::span(password_))) &&
            !mustWait;
        lastWrongTime_ = isRight ? 0 : now;
    }
    if (isRight) SetLocked(false);
}

bool CNfPresetProtection::IsProtectionWanted() const {
    return protect_->GetValue() != 0 || isLocked_;
}

bool CNfPresetProtection::IsBackupLocked() const {
    return isLocked_ && protect_->GetStoredValue() != 0;
}

std::string CNfPresetProtection::GetPassword() const {
    const std::lock_guard guard(lock_);
    return password_;
}

void CNfPresetProtection::SetLocked(bool locked) {
    isLocked_ = locked;
    locked_->SetValue(this, locked ? 1 : 0);
    const CNfParameterList* const list = tree_->GetCoreParameterList(instance_, core_);
    for (CNfParameter* const parameter : *list) {
        if (parameter->IsPresetParameter()) parameter->SetProtected(locked);
    }
}
