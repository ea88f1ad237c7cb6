#include <algorithm>
#include <charconv>
#include <cmath>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

// The value of a parameter as a text, for files, scripts and transfers, and back.

// As few decimals as read back to the same value.
std::string CNfParameter::FormatRaw(int32_t raw) const {
    char text[400];  // the largest float has 39 digits before the point
    if (dataType != nffloat) return std::string(text, std::to_chars(text, std::end(text), raw).ptr);
    const double x = FloatOf(raw);
    for (int decimals = 1;; ++decimals) {
        const auto end = std::to_chars(text, std::end(text), x, std::chars_format::fixed, decimals).ptr;
        double back = 0;
        std::from_chars(text, end, back);
        if (decimals == 6 || RawOf(back) == raw) return std::string(text, end);
    }
}

std::string CNfParameter::GetValueText() const {
    const CNfParameter& p = *GetTopMaster();
    if (p.dataType == nfnodata) return p.GetOptionText();
    if (p.HoldsText()) {
        const CNfTextGuard guard("GetValueText");
        return p.ReadText();
    }
    if (p.controlType == nfmultistring && p.Has(NfFlag::StoreByIdentifier)) return p.ChosenIdentifier();
    return p.FormatRaw(p.ReadRaw());
}

std::string CNfParameter::GetStoredValueText() const {
    const CNfParameter& p = *GetTopMaster();
    if (p.dataType == nfnodata) return p.GetOptionText();
    if (p.HoldsText()) {
        const CNfTextGuard guard("GetStoredValueText");
        return p.storedText_;
    }
    if (p.controlType == nfmultistring && p.Has(NfFlag::StoreByIdentifier)) return p.StoredIdentifier();
    return p.FormatRaw(p.stored_);
}

std::optional<int32_t> CNfParameter::RawFromNumber(const std::string& text) const {
    const std::optional<NfLeadingNumber> found = FindLeadingNumber(text);
    if (!found) return std::nullopt;
    if (dataType == nffloat) return RawOf(found->number);
    return static_cast<int32_t>(std::clamp(found->number, -0x1p31, 0x1p31 - 1));
}

std::optional<int32_t> CNfParameter::RawFromTypedText(const std::string& text) const {
    if (linkMaster_) return GetTopMaster()->RawFromTypedText(text);
    if (controlType == nfmultistring) return ChoiceFromText(text, false);
    if (controlType == nftoggle && EqualNoCase(text, "On")) return 1;
    if (controlType == nftoggle && EqualNoCase(text, "Off")) return 0;
    const std::optional<NfLeadingNumber> found = FindLeadingNumber(text);
    if (!found || !found->unit.empty()) return RawFromShownText(text);
    // Where whole steps or minutes count, "-1.5" would become -1 and "22.30" 00:22. But scripts write 45 as "45.0".
    return dataType == nffloat || std::trunc(found->number) == found->number ? RawFromNumber(text) : std::nullopt;
}

std::optional<int32_t> CNfParameter::RawFromText(const std::string& text) const {
    const std::optional<int32_t> raw = RawFromTypedText(text);
    return raw || controlType == nfmultistring ? raw : RawFromNumber(text);
}

// A saved choice that is missing now must not become another whose title begins alike.
std::optional<int32_t> CNfParameter::RawFromSavedText(const std::string& text) const {
    const bool isWhole = controlType == nfmultistring && Has(NfFlag::StoreByIdentifier);
    return isWhole ? ChoiceFromText(text, true) : RawFromText(text);
}

bool CNfParameter::Understands(const std::string& text) const {
    return HoldsText() || RawFromText(text) || (Has(NfFlag::StoreByIdentifier) && !text.empty());
}

bool CNfParameter::Accepts(const std::string& text) const {
    if (linkMaster_) return GetTopMaster()->Accepts(text);
    if (!HoldsNumber()) return !isValidText || isValidText(text);
    const std::optional<int32_t> raw = RawFromTypedText(text);
    if (!raw) return Has(NfFlag::StoreByIdentifier) && text == GetValueText();
    if (controlType == nfmultistring) return HasChoice(*this, *raw);
    return controlType == nftoggle || controlType == nfslider || Clamp(*raw) == *raw;
}

bool CNfParameter::SetValueText(CNfParameterCallback* sender, const std::string& text, int setFlags) {
    if (linkMaster_) return GetTopMaster()->SetValueText(sender, text, setFlags);
    if (HoldsText()) return ChangeText(sender, text, setFlags);
    if (dataType == nfnodata) {
        {
            const CNfTextGuard guard("SetValueText");
            if (optionText == text) return false;
            optionText = text;
        }
        Notify(sender, NfKind::ListChanged);
        return true;
    }
    if (const std::optional<int32_t> raw = RawFromText(text)) return SetValue(sender, *raw, setFlags);
    return AwaitChoice(sender, text, setFlags);
}

void CNfParameter::SetFromFile(CNfParameterCallback* sender, const std::optional<std::string>& text, int setFlags) {
    if (linkMaster_) return GetTopMaster()->SetFromFile(sender, text, setFlags);
    const bool isReadable = text && Understands(*text);
    const std::string& wanted = isReadable ? *text : defaultText;
    if (!HoldsText() && Has(NfFlag::StoreByIdentifier) && !wanted.empty()) {
        if (const std::optional<int32_t> raw = RawFromSavedText(wanted)) {
            SetValue(sender, *raw, setFlags);
        } else {
            AwaitChoice(sender, wanted, setFlags);
        }
    } else if (HoldsText() || isReadable) {
        SetValueText(sender, wanted, setFlags);
    } else {
        SetValue(sender, defaultValue, setFlags);
    }
}

void CNfParameter::SetQuietFromFile(const std::string& text) {
    if (HoldsText()) {
        SetQuiet(CutText(text));
    } else if (const std::optional<int32_t> raw = RawFromSavedText(text)) {
        WriteRaw(Clamp(*raw));
        if (Has(NfFlag::StoreByIdentifier)) KeepIdentifier(IdentifierOf(ReadRaw()), ReadRaw());
    } else if (Has(NfFlag::StoreByIdentifier) && !text.empty()) {
        KeepIdentifier(text, ReadRaw());
    }
}
