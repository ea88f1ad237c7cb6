#include "newframeworklib/params/NfRights.h"

#include "nfcommonlib/net/MaskLogins.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/Secrets.h"

namespace {

constexpr int kMostLevels = 32;
constexpr const char* kHiddenWord = "***";
constexpr uint32_t kHoldsLogin = 1U << 28, kIsWord = 1U << 29, kNeedsLogin = 1U << 30;
static_assert((kHoldsLogin | kIsWord | kNeedsLogin) == kNfUnsentFlags2);

// What a client gets in place of a password that is not its own: it can see that one is set, and match nothing with it.
const std::string& UnknownPassword() {
    static const std::string text = [] {
        uint8_t bytes[16];
        platform::RandomBytes(bytes);
        std::string out;
        for (const uint8_t byte : bytes) AppendFormat(out, "%02x", byte);
        return out;
    }();
    return text;
}

std::string Publish(const CNfParameter& parameter, std::string text, int level) {
    const CNfParameter& master = *parameter.GetTopMaster();
    const bool isNeverShown = EqualNoCase(master.key, "pp_password") || EqualNoCase(master.key, "pp_unlock");
    if (parameter.IsProtected() || isNeverShown) return {};
    if (level == 0 || text.empty()) return text;
    switch (NfGetSecret(master)) {
        case NfSecret::Login:
            return parameter.MayChange(level) ? text : MaskLogins(text);
        case NfSecret::Word:
            return parameter.MayChange(level) ? text : kHiddenWord;
        case NfSecret::Password:
            return master.callbackIndex == level ? text : UnknownPassword();
        default:
            return text;
    }
}

}  // namespace

// --- Marks -----------------------------------------------------------------------------------------------------------

NfSecret NfGetSecret(const CNfParameter& parameter) {
    const CNfParameter& master = *parameter.GetTopMaster();
    if (master.editStyle == kNfEditPassword) return NfSecret::Password;
    if (master.flags2 & kHoldsLogin) return NfSecret::Login;
    return master.flags2 & kIsWord ? NfSecret::Word : NfSecret::None;
}

void NfMarkSecret(CNfParameter& parameter, NfSecret secret) {
    parameter.flags2 |= secret == NfSecret::Login ? kHoldsLogin : secret == NfSecret::Word ? kIsWord : 0;
}

void NfDemandLogin(CNfParameter& parameter, bool on) {
    if (on) {
        parameter.flags2 |= kNeedsLogin;
    } else {
        parameter.flags2 &= ~kNeedsLogin;
    }
}

// --- The rules -------------------------------------------------------------------------------------------------------

bool CNfParameter::MayChange(int level) const {
    if (level == 0) return true;
    if (level == kNfNoLogin) return (GetTopMaster()->flags2 & kNeedsLogin) == 0;
    if (linkMaster_ && !linkMaster_->MayChange(level)) return false;
    return level > 0 && level <= kMostLevels && (userMask >> (level - 1) & 1) != 0;
}

bool NfMayChoose(const CNfParameter& parameter, const std::string& text, int level) {
    const auto isOpen = parameter.GetTopMaster()->isOpenText;
    return !isOpen || level == 0 || level == kNfNoLogin || isOpen(text);
}

bool NfIsForAdministratorAlone(const CNfParameter& parameter) {
    for (int level = 1; level <= kMostLevels; ++level) {
        if (parameter.MayChange(level)) return false;
    }
    return true;
}

std::string CNfParameter::GetPublishedText(int level) const {
    return Publish(*this, GetValueText(), level);
}
std::string CNfParameter::GetPublishedStoredText(int level) const {
    const bool isPassword = NfGetSecret(*this) == NfSecret::Password;
    return Publish(*this, isPassword ? GetValueText() : GetStoredValueText(), level);
}

int32_t CNfParameter::GetPublishedValue(int) const {
    return IsProtected() ? minValue.load() : GetValue();
}
int32_t CNfParameter::GetPublishedStored(int) const {
    return IsProtected() ? minValue.load() : GetStoredValue();
}
