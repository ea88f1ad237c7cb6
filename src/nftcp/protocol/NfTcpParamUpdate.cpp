#include "nftcp/protocol/NfTcpParamUpdate.h"

#include <cstring>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/params/NfParameterTree.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"
#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/NfTcpProtocol.h"

namespace {

using Body = std::span<const uint8_t>;

// A client that fires commands as fast as it can must not flood the links of the others.
constexpr size_t kMaxCommandBytes = 256 << 10, kBytesPerCommand = 256;

constexpr int kCommandTextTag = 1920;
constexpr int kModifiedBit = 0x40, kByOperatorBit = 0x80;  // in the flags of a value package
constexpr uint32_t kProtectedBit = CNfFlagSet(NfFlag::Protected).GetFlags();
constexpr uint8_t kAuxBytesForm = 1;

bool IsMirrored(const CNfParameter& parameter) {
    return parameter.GetTree() && parameter.GetTree()->IsMirror();
}

void WriteValue(CSerialize& out, const CNfParameter& parameter, int kind, int level) {
    const int flags =
        (parameter.IsModified() ? kModifiedBit : 0) | (kind == NfKind::ClientChanged ? kByOperatorBit : 0);
    out.AddInteger(NfParamTag::Flags, kSerializeUInt8, flags);
    if (kind == NfKind::ModifiedChanged) return;
    const bool hasStored = !parameter.Has(NfFlag::NoStored);
    if (parameter.HoldsText()) {
        if (hasStored) out.AddString(NfParamTag::StoredText, parameter.GetPublishedStoredText(level));
        // A client hides nothing from the engine: what unlocks a preset is published to nobody, but has to get there.
        out.AddString(NfParamTag::Text,
                      IsMirrored(parameter) ? parameter.GetValueText() : parameter.GetPublishedText(level));
    } else {
        if (hasStored) out.AddInt32(NfParamTag::StoredValue, parameter.GetPublishedStored(level));
        out.AddInt32(NfParamTag::Value, parameter.GetPublishedValue(level));
    }
}

void WriteAuxBytes(CSerialize& out, const std::vector<uint8_t>& bytes) {
    NfAppendRaw(out, kAuxBytesForm, static_cast<uint8_t>(bytes.size()));
    out.AppendBytes(bytes.data(), static_cast<int>(bytes.size()));
}

// Gives the type of the package.
std::optional<int> WriteBody(CSerialize& out, const CNfTcpChange& change, int level) {
    const CNfParameter& parameter = *change.parameter;
    switch (change.kind) {
        case NfKind::Changed:
        case NfKind::ClientChanged:
        case NfKind::ModifiedChanged:
            WriteValue(out, parameter, change.kind, level);
            return eNfTcp_ParameterValue;
        case NfKind::ListChanged:
            NfWriteParameter(out, parameter, level);
            return eNfTcp_ParameterFull;
        case NfKind::Command:
            if (change.text) out.AddString(kCommandTextTag, *change.text);
            return eNfTcp_ParameterText;
        case NfKind::TitleChanged:
            NfWrite(out, parameter.GetTitle());
            return eNfTcp_ParameterTitle;
        case NfKind::ColourChanged:
            NfAppendRaw(out, parameter.GetColour());
            return eNfTcp_ParameterColour;
        case NfKind::ProtectedChanged:
            NfAppendRaw(out, parameter.Has(NfFlag::Protected) ? kProtectedBit : 0, kProtectedBit);
            return eNfTcp_ParameterFlag;
        case NfKind::AuxBytesChanged:
            WriteAuxBytes(out, parameter.GetAuxBytes());
            return eNfTcp_ParameterBytes;
        default:
            return std::nullopt;
    }
}

struct ValueItems {
    bool Read(Body body) {
        return NfForEachItem(body, [this](const CSerialize& in) {
            if (IsInteger(in, NfParamTag::Flags)) flags = in.GetInteger();
            if (IsInteger(in, NfParamTag::StoredValue)) stored = in.GetInteger();
            if (IsInteger(in, NfParamTag::Value)) value = in.GetInteger();
            if (IsString(in, NfParamTag::StoredText)) storedText = in.GetString();
            if (IsString(in, NfParamTag::Text)) text = in.GetString();
            return true;
        });
    }

    // Of an operator's change the engine works out by itself whether it is a modification.
    int GetSetFlags(bool isMirror) const {
        if (!flags) return NF_FORCE;
        const int mark = *flags & kModifiedBit ? NF_SET_MODIFIED : NF_CLEAR_MODIFIED;
        if (!(*flags & kByOperatorBit)) return NF_FORCE | mark | (isMirror ? 0 : NF_KEEP_OLD);
        return NF_FORCE | NF_CLIENT | (isMirror ? mark : 0);
    }

    // A client that recalls its backup preset, or loads a preset from a file, sets one value after the other.
    bool IsOfPreset() const { return flags && !(*flags & kByOperatorBit) && (value || text); }

    std::optional<int32_t> flags, stored, value;
    std::optional<std::string> storedText, text;
};

bool ApplyValue(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    ValueItems items;
    if (!items.Read(body)) return false;
    if (parameter.dataType == nfnodata) return true;  // a text would replace its options
    const bool isMirror = IsMirrored(parameter);
    const int setFlags = items.GetSetFlags(isMirror);
    // The engine knows by itself what it had before. A client may not have heard of its latest value.
    if (isMirror && items.stored) parameter.SetStoredValue(*items.stored);
    if (isMirror && items.storedText && parameter.HoldsText()) parameter.SetStoredText(*items.storedText);
    if (items.value) {
        parameter.SetValue(sender, *items.value, setFlags);
    } else if (items.text) {
        parameter.SetValueText(sender, *items.text, setFlags);
    } else if (items.flags) {
        parameter.SetModified(sender, (*items.flags & kModifiedBit) != 0);
    }
    return true;
}

bool ApplyCommand(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    std::string text;
    const bool isSound = NfForEachItem(body, [&text](const CSerialize& in) {
        NfTakeItem(in, kCommandTextTag, text);
        return true;
    });
    if (isSound) parameter.TriggerCommand(sender, text.c_str());
    return isSound;
}

bool ApplyTitle(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    CNfTitle title;
    if (!NfRead(body.data(), static_cast<int>(body.size()), title)) return false;
    parameter.SetTitle(sender, title);
    return true;
}

bool ApplyColour(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    uint32_t colour = 0;
    if (!NfTakeRaw(body, colour)) return false;
    parameter.SetColour(sender, colour);
    return true;
}

bool ApplyFlag(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    uint32_t value = 0, mask = 0;
    if (!NfTakeRaw(body, value, mask)) return false;
    if (mask & kProtectedBit) parameter.SetProtected((value & kProtectedBit) != 0, sender);
    return true;
}

bool ApplyAuxBytes(CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    uint8_t form = 0, count = 0;
    return NfTakeRaw(body, form, count) && count <= body.size() && parameter.SetAuxBytes(sender, body.data(), count);
}

}  // namespace

void CNfTcpParamUpdate::QueueChange(CNfParameter* parameter, int kind, const char* text) {
    const CGrabSimpleCritSec guard(&lock_, "QueueChange");
    if (kind != NfKind::Command) {
        if (waiting_.emplace(parameter, kind).second) changes_.push_back({parameter, kind});
        return;
    }
    const size_t bytes = kBytesPerCommand + (text ? std::strlen(text) : 0);
    if (commandBytes_ + bytes > kMaxCommandBytes) return;
    commandBytes_ += bytes;
    changes_.push_back({parameter, kind, text ? std::optional<std::string>(text) : std::nullopt});
}

std::vector<CNfTcpChange> CNfTcpParamUpdate::TakeAll() {
    const CGrabSimpleCritSec guard(&lock_, "TakeAll");
    waiting_.clear();
    commandBytes_ = 0;
    return std::exchange(changes_, {});
}

bool CNfTcpParamUpdate::TravelsByItself(const CNfParameter& parameter) {
    const CNfParameter* const master = parameter.GetLinkMaster();
    return parameter.index >= 0 && (!master || master->index < 0 || parameter.Has(NfFlag::ServerLink));
}

std::optional<SimpleComm::CPackage> CNfTcpParamUpdate::BuildPackage(const CNfTcpChange& change, int level) {
    CSerialize body;
    const std::optional<int> type = WriteBody(body, change, level);
    if (!type) return std::nullopt;
    return NfTcpPackage(*type, {static_cast<uint32_t>(change.parameter->index.load())}, body.GetWritten());
}

CNfParameter* CNfTcpParamUpdate::ReadParameter(SimpleComm::CPackageReader& reader, const CNfObjectMgr& tree) {
    const bool hasIndex = reader.GetRemaining() >= static_cast<int>(sizeof(uint32_t));
    return hasIndex ? tree.GetParameter(static_cast<int>(reader.ReadU32())) : nullptr;
}

// What the parameter has or had may come back, valid or not.
bool CNfTcpParamUpdate::HasValidValues(const CNfParameter& parameter, Body body) {
    ValueItems items;
    if (!items.Read(body)) return true;
    const auto isText = [&](const std::optional<std::string>& text) {
        return !text || *text == parameter.GetValueText() || *text == parameter.GetStoredValueText() ||
               parameter.Accepts(*text);
    };
    const auto isNumber = [&](std::optional<int32_t> value) {
        return !value || *value == parameter.GetValue() || *value == parameter.GetStoredValue() ||
               HasChoice(*parameter.GetTopMaster(), *value);
    };
    return isText(items.text) && isNumber(items.value);
}

// What stands there already may come back here, too.
bool CNfTcpParamUpdate::MayChoose(const CNfParameter& parameter, Body body, int level) {
    bool isOpen = true;
    (void)NfForEachItem(body, [&](const CSerialize& in) {
        const bool isText = IsString(in, NfParamTag::Text) || IsString(in, kCommandTextTag);
        const std::string text = isText ? in.GetString() : "";
        isOpen = isOpen && (text == parameter.GetValueText() || text == parameter.GetStoredValueText() ||
                            NfMayChoose(parameter, text, level));
        return true;
    });
    return isOpen;
}

bool CNfTcpParamUpdate::IsOfPreset(Body body) {
    ValueItems items;
    return items.Read(body) && items.IsOfPreset();
}

bool CNfTcpParamUpdate::IsNew(const CNfParameter& parameter, Body body) {
    ValueItems items;
    if (!items.Read(body)) return false;
    return items.value.value_or(parameter.GetValue()) != parameter.GetValue() ||
           items.text.value_or(parameter.GetValueText()) != parameter.GetValueText();
}

bool CNfTcpParamUpdate::ApplyPackage(int type, CNfParameter& parameter, Body body, CNfParameterCallback* sender) {
    switch (type) {
        case eNfTcp_ParameterText:
            return ApplyCommand(parameter, body, sender);
        case eNfTcp_ParameterTitle:
            return ApplyTitle(parameter, body, sender);
        case eNfTcp_ParameterColour:
            return ApplyColour(parameter, body, sender);
        case eNfTcp_ParameterFlag:
            return ApplyFlag(parameter, body, sender);
        case eNfTcp_ParameterBytes:
            return ApplyAuxBytes(parameter, body, sender);
        case eNfTcp_ParameterFull:
            return NfReadParameter(body.data(), static_cast<int>(body.size()), parameter, sender);
        default:
            return ApplyValue(parameter, body, sender);
    }
}
