#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <limits>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/params/NfParameterTree.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

// The value of a parameter, its stored value, and what a change sets off.

namespace {

// The owner reads and writes its variable without a lock, in its own width.
template <class T>
T LoadBound(void* variable) {
    return std::atomic_ref<T>(*static_cast<T*>(variable)).load(std::memory_order_relaxed);
}
template <class T>
void StoreBound(void* variable, T value) {
    std::atomic_ref<T>(*static_cast<T*>(variable)).store(value, std::memory_order_relaxed);
}

}  // namespace

// --- Where it lies ---------------------------------------------------------------------------------------------------

double CNfParameter::FloatOf(int32_t raw) const {
    return raw / static_cast<double>(scale) + offset;
}

int32_t CNfParameter::RawOf(double x) const {
    const double raw = std::round((x - offset) * scale);
    if (std::isnan(raw)) return 0;
    constexpr double kLow = std::numeric_limits<int32_t>::min(), kHigh = std::numeric_limits<int32_t>::max();
    return static_cast<int32_t>(std::clamp(raw, kLow, kHigh));
}

int32_t CNfParameter::ReadRaw() const {
    if (!HoldsNumber()) return 0;
    if (!bound_) return raw_;
    switch (dataType) {
        case nfi8:
            return LoadBound<int8_t>(bound_);
        case nfu8:
            return LoadBound<uint8_t>(bound_);
        case nfi16:
            return LoadBound<int16_t>(bound_);
        case nfu16:
            return LoadBound<uint16_t>(bound_);
        case nffloat:
            return RawOf(LoadBound<float>(bound_));
        default:
            return LoadBound<int32_t>(bound_);
    }
}

void CNfParameter::WriteRaw(int32_t raw) {
    raw_ = raw;
    if (!bound_) return;
    switch (dataType) {
        case nfi8:
            return StoreBound(bound_, static_cast<int8_t>(raw));
        case nfu8:
            return StoreBound(bound_, static_cast<uint8_t>(raw));
        case nfi16:
            return StoreBound(bound_, static_cast<int16_t>(raw));
        case nfu16:
            return StoreBound(bound_, static_cast<uint16_t>(raw));
        case nffloat:
            return StoreBound(bound_, static_cast<float>(FloatOf(raw)));
        default:
            return StoreBound(bound_, raw);
    }
}

std::string CNfParameter::ReadText() const {
    if (!bound_) return text_;
    if (dataType == nfstring) return *static_cast<const std::string*>(bound_);
    if (dataType != nfasciiz || boundLength_ <= 0) return {};
    const char* const text = static_cast<const char*>(bound_);
    return std::string(text, strnlen(text, static_cast<size_t>(boundLength_)));
}

void CNfParameter::WriteText(const std::string& text) {
    if (!bound_) {
        text_ = text;
    } else if (dataType == nfstring) {
        *static_cast<std::string*>(bound_) = text;
    } else if (dataType == nfasciiz && boundLength_ > 0) {
        SafeStrncpy(static_cast<char*>(bound_), text.c_str(), static_cast<size_t>(boundLength_));
    }
}

std::string CNfParameter::CutText(const std::string& text) const {
    const std::string cut = platform::FirstLetters(text, maxTextLength);
    return dataType == nfasciiz ? std::string(cut.c_str()) : cut;
}

int32_t CNfParameter::Clamp(int32_t raw) const {
    const int32_t a = minValue, b = maxValue;
    return std::clamp(raw, std::min(a, b), std::max(a, b));
}

// --- Reading ---------------------------------------------------------------------------------------------------------

int32_t CNfParameter::GetValue() const {
    return GetTopMaster()->ReadRaw();
}

double CNfParameter::GetFloatValue() const {
    const CNfParameter& p = *GetTopMaster();
    return p.FloatOf(p.ReadRaw());
}

double CNfParameter::GetDisplayValue() const {
    return ParameterCurveToDisplay(GetFloatValue(), curve, curveArg);
}

int CNfParameter::GetSize() const {
    switch (dataType) {
        case nfi8:
        case nfu8:
            return 1;
        case nfi16:
        case nfu16:
            return 2;
        case nfint:
        case nffloat:
            return 4;
        case nfstring:
        case nfasciiz:
            return maxTextLength;
        default:
            return 0;
    }
}

// --- The stored value ------------------------------------------------------------------------------------------------

int32_t CNfParameter::GetStoredValue() const {
    return GetTopMaster()->stored_;
}

void CNfParameter::SetStoredValue(int32_t raw) {
    CNfParameter& p = *GetTopMaster();
    p.KeepStored(p.Has(NfFlag::StoreByIdentifier) ? p.IdentifierOf(raw) : "", raw);
}

void CNfParameter::SetStoredText(const std::string& text) {
    CNfParameter& p = *GetTopMaster();
    const CNfTextGuard guard("SetStoredText");
    p.storedText_ = p.CutText(text);
}

bool CNfParameter::CopyToStored() {
    if (linkMaster_) return false;  // its master does it
    if (HoldsNumber()) {
        const int32_t raw = ReadRaw(), old = stored_;
        KeepStored(Has(NfFlag::StoreByIdentifier) ? ChosenIdentifier() : "", raw);
        return raw != old;
    }
    const CNfTextGuard guard("CopyToStored");
    const std::string text = ReadText();
    if (storedText_ == text) return false;
    storedText_ = text;
    return true;
}

// --- Changing --------------------------------------------------------------------------------------------------------

void CNfParameter::Notify(CNfParameterCallback* sender, int kind, void* data) {
    if (owner_ && owner_ != sender) owner_->NfParameterCallback(sender, this, kind, data);
    listeners_.ForEach([&](CNfParameterCallback* listener) {
        if (listener != sender) listener->NfParameterCallback(sender, this, kind, data);
    });
    if (tree_) tree_->NotifyObjectClients(sender, this, kind, data);
}

bool CNfParameter::ApplyMark(int setFlags, bool byDefault) {
    bool mark = byDefault;
    if (setFlags & NF_SET_MODIFIED) mark = true;
    if (setFlags & NF_CLEAR_MODIFIED) mark = false;
    if (Has(NfFlag::NoModified)) mark = false;
    return modified_.exchange(mark) != mark;
}

template <class Store>
bool CNfParameter::Apply(CNfParameterCallback* sender, int setFlags, Change change, Store&& store) {
    if (!change.changes && !change.movesStored && !(setFlags & NF_FORCE)) {
        if (ApplyMark(setFlags, modified_)) Notify(sender, NfKind::ModifiedChanged);
        return false;
    }
    const bool byClient = (setFlags & NF_CLIENT) != 0;
    const bool changesPreset = byClient && change.changes && tree_ && IsPresetParameter();
    if (changesPreset) tree_->BeforeClientChange(this, sender, setFlags);

    Notify(sender, byClient ? NfKind::BeforeClientChange : NfKind::BeforeChange);
    const bool differsFromStored = store();
    if (changesPreset) tree_->OnClientChange(this);
    ApplyMark(setFlags, byClient ? differsFromStored : modified_.load());
    TellChanged(sender, byClient ? NfKind::ClientChanged : NfKind::Changed,
                (setFlags & NF_UNATTENDED) == NF_UNATTENDED);
    return change.changes;
}

void CNfParameter::TellChanged(CNfParameterCallback* sender, int kind, bool isUnattended) {
    Notify(sender, kind, isUnattended ? this : nullptr);
    dependents_.ForEach([](CNfParameter* dependent) { dependent->ReevaluateGray(); });
    if (sender != static_cast<CNfParameterCallback*>(this)) OnValueChanged();
    if (tree_) tree_->AfterChange(this, sender, kind);
}

bool CNfParameter::IsMirrored() const {
    return tree_ && tree_->IsMirror();
}

bool CNfParameter::IsRefused(int setFlags) const {
    return (setFlags & NF_CLIENT) && IsProtected() && !IsMirrored();
}

bool CNfParameter::SetValue(CNfParameterCallback* sender, int32_t raw, int setFlags) {
    if (linkMaster_) return GetTopMaster()->SetValue(sender, raw, setFlags);
    if (!HoldsNumber() || IsRefused(setFlags)) return false;

    const int32_t value = Clamp(raw), old = ReadRaw();
    const bool keepsIdentifier = controlType == nfmultistring && Has(NfFlag::StoreByIdentifier);
    const std::string identifier = keepsIdentifier ? IdentifierOf(value) : std::string();
    const std::string oldIdentifier = keepsIdentifier ? ChosenIdentifier() : std::string();
    const bool changes = value != old || identifier != oldIdentifier;
    const bool movesStored =
        (setFlags & NF_KEEP_OLD) && (stored_ != old || (keepsIdentifier && StoredIdentifier() != oldIdentifier));
    return Apply(sender, setFlags, {changes, movesStored}, [&] {
        WriteRaw(value);
        if (keepsIdentifier) KeepIdentifier(identifier, value);
        if (setFlags & NF_KEEP_OLD) KeepStored(oldIdentifier, old);
        return value != stored_;
    });
}

bool CNfParameter::SetValueFloat(CNfParameterCallback* sender, double x, int setFlags) {
    return SetValue(sender, GetTopMaster()->RawOf(x), setFlags);
}

bool CNfParameter::ChangeText(CNfParameterCallback* sender, const std::string& text, int setFlags) {
    if (IsRefused(setFlags)) return false;
    const std::string value = CutText(text);
    std::string old;
    bool movesStored = false;
    {
        const CNfTextGuard guard("SetValueText");
        old = ReadText();
        movesStored = (setFlags & NF_KEEP_OLD) && storedText_ != old;
    }
    return Apply(sender, setFlags, {value != old, movesStored}, [&] {
        const CNfTextGuard guard("SetValueText");
        WriteText(value);
        if (setFlags & NF_KEEP_OLD) storedText_ = old;
        return value != storedText_;
    });
}

bool CNfParameter::AwaitChoice(CNfParameterCallback* sender, const std::string& identifier, int setFlags) {
    if (controlType != nfmultistring || !Has(NfFlag::StoreByIdentifier) || identifier.empty()) return false;
    if (IsRefused(setFlags)) return false;
    const int32_t raw = ReadRaw();
    const std::string old = ChosenIdentifier();
    const bool changes = !EqualNoCase(identifier, old);
    const bool movesStored = (setFlags & NF_KEEP_OLD) && (stored_ != raw || StoredIdentifier() != old);
    return Apply(sender, setFlags, {changes, movesStored}, [&] {
        KeepIdentifier(identifier, raw);
        if (setFlags & NF_KEEP_OLD) KeepStored(old, raw);
        return true;
    });
}

void CNfParameter::SettleLoadedValue() {
    CopyToStored();
    modified_ = false;
    EvaluateGray();
}

bool CNfParameter::IsModified() const {
    const CNfParameter& p = *GetTopMaster();
    return p.modified_ && !p.Has(NfFlag::NoModified);
}

void CNfParameter::SetModified(CNfParameterCallback* sender, bool on) {
    CNfParameter& p = *GetTopMaster();
    if (p.ApplyMark(on ? NF_SET_MODIFIED : NF_CLEAR_MODIFIED, on)) p.Notify(sender, NfKind::ModifiedChanged);
}

void CNfParameter::TriggerCommand(CNfParameterCallback* sender, const char* text) {
    CNfParameter* p = this;
    const auto runs = [](const CNfParameter& q) { return q.controlType == nfcommand || q.controlType == nftext; };
    while (p->linkMaster_ && runs(*p)) p = p->linkMaster_;
    if (runs(*p)) p->Notify(sender, NfKind::Command, const_cast<char*>(text));
}
