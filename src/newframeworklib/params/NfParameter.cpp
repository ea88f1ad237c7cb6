#include "newframeworklib/params/NfParameter.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/params/NfParameterTree.h"
#include "newframeworklib/params/TypedTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr const char* kControlTypeNames[] = {"nfslider", "nftoggle",  "nfmultistring", "nfedit",
                                             "nftext",   "nfcommand", "nfcoupler",     "nfalarm"};
constexpr const char* kDataTypeNames[] = {"",      "nfi8",    "nfu8",     "nfi16",    "nfu16",
                                          "nfint", "nffloat", "nfstring", "nfasciiz", "nfnodata"};

template <size_t N>
const char* NameOf(const char* const (&names)[N], int number) {
    return number >= 0 && number < static_cast<int>(N) ? names[number] : "";
}

int32_t ClampToInt32(double value) {
    if (std::isnan(value)) return 0;
    constexpr double kLow = std::numeric_limits<int32_t>::min(), kHigh = std::numeric_limits<int32_t>::max();
    return static_cast<int32_t>(std::clamp(std::round(value), kLow, kHigh));
}

// The owner reads and writes its variable without a lock, in its own width.
template <class T>
T LoadBound(void* variable) {
    return std::atomic_ref<T>(*static_cast<T*>(variable)).load(std::memory_order_relaxed);
}
template <class T>
void StoreBound(void* variable, T value) {
    std::atomic_ref<T>(*static_cast<T*>(variable)).store(value, std::memory_order_relaxed);
}

CNfParameterTraits TraitsOf(const CNfParameter& parameter) {
    const CNfTextGuard guard("TraitsOf");
    return parameter;
}

}  // namespace

CNfParameter::CNfParameter(CNfParameterCallback* owner) : owner_(owner), dependents_(NfCallbackListLock()) {}

CNfParameter::CNfParameter(const CNfParameter& other)
    : CNfParameterValue(),
      CNfParameterCallbackList(),
      CNfParameterCallback(),
      CNfParameterPlace(other),
      CNfParameterTraits(TraitsOf(other)),
      dependents_(NfCallbackListLock()) {
    index = -1;
    lookupName.clear();
    items_ = other.GetMultistringList();
    CopyValueFrom(other);
}

CNfParameter::~CNfParameter() {
    DetachLinks();
    if (tree_) tree_->OnParameterDestroyed(this);
}

void CNfParameter::LeaveTree(bool withOwner) {
    tree_ = nullptr;
    index = -1;
    if (!withOwner) return;
    owner_ = nullptr;
    bound_ = nullptr;
    boundLength_ = 0;
}

// --- Declaring -------------------------------------------------------------------------------------------------------

void CNfParameter::InitAsLabel(const char* labelKey) {
    key = labelKey;
    controlType = nftext;
    dataType = nfnodata;
    minValue = std::numeric_limits<int32_t>::min();
    maxValue = std::numeric_limits<int32_t>::max();
    Set(NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset);
}

void CNfParameter::InitAsReadOnlyInt(const char* valueKey) {
    InitAsLabel(valueKey);
    dataType = nfint;
    Set(NfFlag::ReadOnly);
    Set(NfFlag::Visible, false);
}

void CNfParameter::InitAsAlarm(const char* alarmKey) {
    InitAsLabel(alarmKey);
    controlType = nfalarm;
    dataType = nfint;
    minValue = 0;
    maxValue = 1;
    Set(NfFlag::Visible, false);
}

void CNfParameter::InitAsCoupler(int steps) {
    controlType = nfcoupler;
    dataType = nfint;
    minValue = -steps;
    maxValue = steps;
    SetQuiet(0);
    Set(NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset);
}

void CNfParameter::BindAs(int type, void* variable, int length) {
    dataType = type;
    bound_ = variable;
    boundLength_ = length;
}

void CNfParameter::SetRange(double min, double max, double initial) {
    const auto toRaw = [this](double x) {
        return dataType == nffloat ? ClampToInt32((x - offset) * scale) : ParameterCurveToRaw(x, curve, curveArg);
    };
    minValue = toRaw(min);
    maxValue = toRaw(max);
    SetQuiet(toRaw(initial));
}

void CNfParameter::SetQuiet(int32_t raw) {
    if (HoldsNumber()) WriteRaw(raw);
}

void CNfParameter::SetQuiet(const std::string& text) {
    const CNfTextGuard guard("SetQuiet");
    WriteText(text);
}

void CNfParameter::CopyValueFrom(const CNfParameter& other) {
    SetQuiet(other.GetValue());
    if (HoldsText()) SetQuiet(other.GetValueText());
    if (Has(NfFlag::StoreByIdentifier)) KeepIdentifier(other.GetValueText(), ReadRaw());
}

bool CNfParameter::Has(NfFlag flag) const {
    const int bit = static_cast<int>(flag);
    return ((bit < 32 ? flags.load() : flags2.load()) >> (bit & 31) & 1) != 0;
}

void CNfParameter::Set(NfFlag flag, bool on) {
    Set(CNfFlagSet(flag), on);
}

void CNfParameter::Set(CNfFlagSet set, bool on) {
    if (on) {
        flags |= set.GetFlags();
        flags2 |= set.GetFlags2();
    } else {
        flags &= ~set.GetFlags();
        flags2 &= ~set.GetFlags2();
    }
}

void CNfParameter::Finalize() {
    if (linkMaster_) {
        if (!linkMaster_->finalized_) linkMaster_->Finalize();
        if (!finalized_) hasOwnTitle_ = !title.first.IsEmpty() && !(title == linkMaster_->title);
        CopyFromMaster();
    }
    if (controlType == nftoggle) {
        minValue = 0;
        maxValue = 1;
    }
    WidenRangeToItems();
    if (controlType == nfcoupler && !finalized_ && !described_) {
        CStringAbbr atRest;
        for (const std::string& variant : title.first.Variants) atRest.Add(variant.substr(0, variant.find(": ")));
        AddValueTitle(0, atRest);
    }
    if (controlType == nfcommand) Set(NfFlag::xPreset | NfFlag::NoSave | NfFlag::NoLoad);
    if (dataType == nfasciiz && boundLength_ > 0) maxTextLength = std::min<int32_t>(maxTextLength, boundLength_ - 1);

    if (!linkMaster_) {
        if (HoldsNumber() && Clamp(ReadRaw()) != ReadRaw()) WriteRaw(Clamp(ReadRaw()));
        if (Has(NfFlag::StoreByIdentifier)) KeepIdentifier(ChosenIdentifier(), ReadRaw());
        if (!finalized_ && !described_) {
            const CNfTextGuard guard("Finalize");
            defaultValue = ReadRaw();
            defaultText = HoldsText() ? ReadText() : identifier_;
            stored_ = defaultValue.load();
            storedText_ = defaultText;
        }
    }
    finalized_ = true;
    CompileGrayConditions();
    EvaluateGray();
}

// --- The store -------------------------------------------------------------------------------------------------------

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
            return ClampToInt32((LoadBound<float>(bound_) - offset) * scale);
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
            return StoreBound(bound_, static_cast<float>(raw / static_cast<double>(scale) + offset));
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
    const auto limit = static_cast<size_t>(std::max<int32_t>(maxTextLength, 0));
    const std::string cut = text.substr(0, limit);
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
    return p.ReadRaw() / static_cast<double>(p.scale) + p.offset;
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

std::string CNfParameter::FormatRaw(int32_t raw) const {
    char text[400];  // the largest float has 39 digits before the point
    if (dataType != nffloat) return std::string(text, std::to_chars(text, std::end(text), raw).ptr);
    const double x = raw / static_cast<double>(scale) + offset;
    for (int decimals = 1;; ++decimals) {
        const auto end = std::to_chars(text, std::end(text), x, std::chars_format::fixed, decimals).ptr;
        double back = 0;
        std::from_chars(text, end, back);
        if (decimals == 6 || ClampToInt32((back - offset) * scale) == raw) return std::string(text, end);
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

int32_t CNfParameter::GetStoredValue() const {
    return GetTopMaster()->stored_;
}

std::string CNfParameter::GetStoredValueText() const {
    const CNfParameter& p = *GetTopMaster();
    if (p.dataType == nfnodata) return p.GetOptionText();
    if (p.HoldsText()) {
        const CNfTextGuard guard("GetStoredValueText");
        return p.storedText_;
    }
    if (p.controlType == nfmultistring && p.Has(NfFlag::StoreByIdentifier)) return p.IdentifierOf(p.stored_);
    return p.FormatRaw(p.stored_);
}

void CNfParameter::SetStoredValue(int32_t raw) {
    GetTopMaster()->stored_ = raw;
}

void CNfParameter::SetStoredText(const std::string& text) {
    CNfParameter& p = *GetTopMaster();
    const CNfTextGuard guard("SetStoredText");
    p.storedText_ = p.CutText(text);
}

bool CNfParameter::MoveToBackup() {
    if (linkMaster_) return false;  // its master does it
    if (HoldsNumber()) {
        const int32_t raw = ReadRaw();
        return stored_.exchange(raw) != raw;
    }
    const CNfTextGuard guard("MoveToBackup");
    const std::string text = ReadText();
    if (storedText_ == text) return false;
    storedText_ = text;
    return true;
}

bool CNfParameter::IsPresetParameter() const {
    return !Has(NfFlag::xPreset) && !Has(NfFlag::ReadOnly) && dataType != nfnodata;
}

bool CNfParameter::KeepsBackup() const {
    return IsPresetParameter() && !Has(NfFlag::NoStored);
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
    if (byClient && change.changes && tree_ && IsPresetParameter()) tree_->BeforeClientChange(this, sender, setFlags);

    Notify(sender, byClient ? NfKind::BeforeClientChange : NfKind::BeforeChange);
    const bool differsFromStored = store();
    ApplyMark(setFlags, byClient ? differsFromStored : modified_.load());
    TellChanged(sender, byClient ? NfKind::ClientChanged : NfKind::Changed);
    return change.changes;
}

void CNfParameter::TellChanged(CNfParameterCallback* sender, int kind) {
    Notify(sender, kind);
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
    const bool changes = value != old || (keepsIdentifier && identifier != ChosenIdentifier());
    const bool movesStored = (setFlags & NF_KEEP_OLD) && stored_ != old;
    return Apply(sender, setFlags, {changes, movesStored}, [&] {
        WriteRaw(value);
        if (keepsIdentifier) KeepIdentifier(identifier, value);
        if (setFlags & NF_KEEP_OLD) stored_ = old;
        return value != stored_;
    });
}

bool CNfParameter::SetValueFloat(CNfParameterCallback* sender, double x, int setFlags) {
    const CNfParameter& p = *GetTopMaster();
    return SetValue(sender, ClampToInt32((x - p.offset) * p.scale), setFlags);
}

bool CNfParameter::SetTextValue(CNfParameterCallback* sender, const std::string& text, int setFlags) {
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

bool CNfParameter::SetValueText(CNfParameterCallback* sender, const std::string& text, int setFlags) {
    if (linkMaster_) return GetTopMaster()->SetValueText(sender, text, setFlags);
    if (HoldsText()) return SetTextValue(sender, text, setFlags);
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
    return SetChoiceByText(sender, text, setFlags);
}

// A choice that the list does not have yet is remembered, and taken when it comes.
bool CNfParameter::SetChoiceByText(CNfParameterCallback* sender, const std::string& text, int setFlags) {
    if (controlType != nfmultistring || !Has(NfFlag::StoreByIdentifier) || text.empty()) return false;
    if (IsRefused(setFlags)) return false;
    const int32_t raw = ReadRaw();
    const bool changes = !EqualNoCase(text, ChosenIdentifier());
    const bool movesStored = (setFlags & NF_KEEP_OLD) && stored_ != raw;
    return Apply(sender, setFlags, {changes, movesStored}, [&] {
        KeepIdentifier(text, raw);
        if (setFlags & NF_KEEP_OLD) stored_ = raw;
        return true;
    });
}

bool CNfParameter::Understands(const std::string& text) const {
    return HoldsText() || RawFromText(text) || (Has(NfFlag::StoreByIdentifier) && !text.empty());
}

bool CNfParameter::Accepts(const std::string& text) const {
    if (linkMaster_) return GetTopMaster()->Accepts(text);
    if (!HoldsNumber()) return !isValidText || isValidText(text);
    const std::optional<int32_t> raw = RawFromText(text);
    if (!raw) return Has(NfFlag::StoreByIdentifier) && text == GetValueText();
    if (controlType == nfmultistring) return HasChoice(*this, *raw);
    return controlType == nftoggle || (IsPlainNumber(text) && (controlType == nfslider || Clamp(*raw) == *raw));
}

void CNfParameter::SetFromFile(CNfParameterCallback* sender, const std::optional<std::string>& text, int setFlags) {
    if (linkMaster_) return GetTopMaster()->SetFromFile(sender, text, setFlags);
    const bool isReadable = text && Understands(*text);
    const std::string& wanted = isReadable ? *text : defaultText;
    if (!HoldsText() && Has(NfFlag::StoreByIdentifier) && !wanted.empty()) {
        if (const std::optional<int32_t> raw = RawFromStoredText(wanted)) {
            SetValue(sender, *raw, setFlags);
        } else {
            SetChoiceByText(sender, wanted, setFlags);
        }
    } else if (HoldsText() || isReadable) {
        SetValueText(sender, wanted, setFlags);
    } else {
        SetValue(sender, defaultValue, setFlags);
    }
}

void CNfParameter::LoadText(const std::string& text) {
    if (HoldsText()) {
        SetQuiet(CutText(text));
    } else if (const std::optional<int32_t> raw = RawFromStoredText(text)) {
        WriteRaw(Clamp(*raw));
        if (Has(NfFlag::StoreByIdentifier)) KeepIdentifier(IdentifierOf(ReadRaw()), ReadRaw());
    } else if (Has(NfFlag::StoreByIdentifier) && !text.empty()) {
        KeepIdentifier(text, ReadRaw());
    }
}

void CNfParameter::SettleLoadedValue() {
    MoveToBackup();
    modified_ = false;
    EvaluateGray();
}

// A stored choice that is missing now must not become another whose title begins alike.
std::optional<int32_t> CNfParameter::RawFromStoredText(const std::string& text) const {
    const bool isWhole = controlType == nfmultistring && Has(NfFlag::StoreByIdentifier);
    return isWhole ? ChoiceFromText(text, true) : RawFromText(text);
}

std::optional<int32_t> CNfParameter::RawFromText(const std::string& text) const {
    if (controlType == nfmultistring) return ChoiceFromText(text, false);
    if (controlType == nftoggle && EqualNoCase(text, "On")) return 1;
    if (controlType == nftoggle && EqualNoCase(text, "Off")) return 0;
    const size_t start = text.find_first_not_of(" \t");
    if (start == std::string::npos) return std::nullopt;
    const char* from = text.c_str() + start + (text[start] == '+' ? 1 : 0);
    double number = 0;
    const std::errc error = std::from_chars(from, text.c_str() + text.size(), number, std::chars_format::fixed).ec;
    if (error != std::errc() || !std::isfinite(number)) return std::nullopt;  // "info" begins with a number, too
    return ClampToInt32(dataType == nffloat ? (number - offset) * scale : std::trunc(number));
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

// --- Colour, protection, aux bytes -----------------------------------------------------------------------------------

uint32_t CNfParameter::GetColour() const {
    return GetTopMaster()->colour;
}

void CNfParameter::SetColour(CNfParameterCallback* sender, uint32_t newColour) {
    CNfParameter& p = *GetTopMaster();
    if (p.colour.exchange(newColour) != newColour) p.Notify(sender, NfKind::ColourChanged);
}

bool CNfParameter::SetAuxBytes(CNfParameterCallback* sender, const void* bytes, int count) {
    if (count < 0 || count > kNfMaxAuxBytes) return false;
    {
        const CNfTextGuard guard("SetAuxBytes");
        if (count == auxCount && (count == 0 || std::memcmp(auxBytes.data(), bytes, static_cast<size_t>(count)) == 0)) {
            return true;
        }
        std::copy_n(static_cast<const uint8_t*>(bytes), count, auxBytes.begin());
        auxCount = count;
    }
    Notify(sender, NfKind::AuxBytesChanged);
    return true;
}

std::vector<uint8_t> CNfParameter::GetAuxBytes() const {
    const CNfTextGuard guard("GetAuxBytes");
    return std::vector<uint8_t>(auxBytes.begin(), auxBytes.begin() + auxCount);
}

bool CNfParameter::IsProtected() const {
    for (const CNfParameter* p = this; p; p = p->linkMaster_) {
        if (p->Has(NfFlag::Protected)) return true;
    }
    return false;
}

void CNfParameter::SetProtected(bool on, CNfParameterCallback* sender) {
    if (Has(NfFlag::Protected) == on) return;
    Set(NfFlag::Protected, on);
    Notify(sender, NfKind::ProtectedChanged);
    // The value was hidden. A client still has what it was shown instead, and must not send that back as a change.
    if (!on && !IsMirrored()) Notify(sender, NfKind::Changed);
}

bool CNfParameter::IsEditable() const {
    return !Has(NfFlag::ReadOnly) && !restricted_;
}

bool CNfParameter::IsAlarmActive() const {
    if (controlType == nfalarm && dataType == nfint && minValue == 0 && maxValue == 1) return GetValue() == 1;
    const CNfMultistringItemPtr item = GetCurrentMultistringItem();
    return item && item->alarm;
}

const char* CNfParameter::GetControlTypeName() const {
    return NameOf(kControlTypeNames, controlType);
}
const char* CNfParameter::GetDataTypeName() const {
    return NameOf(kDataTypeNames, dataType);
}
