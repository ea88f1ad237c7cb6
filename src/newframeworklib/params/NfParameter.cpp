#include "newframeworklib/params/NfParameter.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameterTree.h"

namespace {

constexpr const char* kControlTypeNames[] = {"nfslider", "nftoggle",  "nfmultistring", "nfedit",
                                             "nftext",   "nfcommand", "nfcoupler",     "nfalarm"};
constexpr const char* kDataTypeNames[] = {"",      "nfi8",    "nfu8",     "nfi16",    "nfu16",
                                          "nfint", "nffloat", "nfstring", "nfasciiz", "nfnodata"};

template <size_t N>
const char* NameOf(const char* const (&names)[N], int number) {
    return number >= 0 && number < static_cast<int>(N) ? names[number] : "";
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
        return dataType == nffloat ? RawOf(x) : ParameterCurveToRaw(x, curve, curveArg);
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

bool CNfParameter::IsPresetParameter() const {
    return !Has(NfFlag::xPreset) && !Has(NfFlag::ReadOnly) && dataType != nfnodata;
}

bool CNfParameter::KeepsBackup() const {
    return IsPresetParameter() && !Has(NfFlag::NoStored);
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
            storedIdentifier_ = identifier_;
        }
    }
    finalized_ = true;
    CompileGrayConditions();
    EvaluateGray();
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
