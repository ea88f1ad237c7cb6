#include "nftcp/server/NfTcpSrvRequests.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/NfTcpSrvUpdates.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;

namespace {

constexpr int kMostPresetValues = 10000;

// The name travels with the settings.
bool IsInPresets(const CNfParameter& parameter, CNfObjectServer& tree) {
    const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    return core && core->HasPresets() && (parameter.IsPresetParameter() || core->presetName == &parameter);
}

int32_t Stepped(const CNfParameter& parameter, const std::string& steps) {
    const long long distance = std::clamp<long long>(std::atoll(steps.c_str()), INT32_MIN, INT32_MAX);
    return static_cast<int32_t>(std::clamp<long long>(parameter.GetValue() + distance, INT32_MIN, INT32_MAX));
}

struct PresetRequest {
    bool Read(int type, std::span<const uint8_t> run) {
        return NfForEachItem(run, [&](const CSerialize& in) {
            if (IsBlob(in, NfValuesTag::Entry)) values = in.GetBlob();
            if (IsInteger(in, NfTcpPresetTag::Manager)) manager = in.GetInteger();
            if (IsInteger(in, NfTcpPresetTag::Factory)) factory = type != eNfTcp_PresetDelete || in.GetInteger() != 0;
            NfTakeItem(in, NfTcpPresetTag::Name, name);
            return true;
        });
    }

    bool ReadParameters(CNfObjectServer& tree, CNfParameterList& list) const {
        return NfReadParameterValues(values.data(), static_cast<int>(values.size()), &tree, list);
    }

    std::span<const uint8_t> values;
    std::optional<int> manager;
    std::string name;
    bool factory = false;
};

// The client names the parameters of a preset, but it gets no others than the core's own: else it could save a password
// into a preset file, or reset one by loading a file that lacks it. In place of a protected preset another one is
// loaded whole: what was left of the first would come to light.
CNfParameterList PresetParametersAmong(const CNfParameterList& named, const CNfCoreDescriptor& core) {
    const std::set<const CNfParameter*> wanted(named.begin(), named.end());
    CNfParameterList all, list;
    core.GatherPresetParameters(all);
    for (CNfParameter* const parameter : all) {
        if (wanted.contains(parameter) || core.IsPresetLocked()) list.Add(parameter);
    }
    return list;
}

}  // namespace

bool CNfTcpSrvRequests::Handle(const CPackage& package) {
    switch (package.type) {
        case eNfTcp_ParameterValue:
        case eNfTcp_ParameterText:
            return OnParameterUpdate(package);
        case eNfTcp_WatchParameter:
            return OnWatch(package);
        case eNfTcp_ParameterRequest:
            return OnParameterRequest(package.GetPayload());
        case eNfTcp_PresetRecall:
        case eNfTcp_PresetStore: {
            const auto run = connection_.UnpackPayload(package.GetPayload());
            return run && OnPresetRequest(package.type, *run);
        }
        case eNfTcp_PresetDelete:
            return OnPresetRequest(package.type, package.GetPayload());
        case eNfTcp_CoreDescriptorRequest:
            return OnCoreDescriptorRequest(package);
        default:  // also descriptors, titles, colours and flags, which are the engine's to set
            return true;
    }
}

bool CNfTcpSrvRequests::MaySet(const CNfParameter& parameter) const {
    // The name of a protected preset is shown, but goes with the values.
    const CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(parameter.instance, parameter.core);
    const bool isLocked = parameter.IsProtected() || (core && core->presetName == &parameter && core->IsPresetLocked());
    return parameter.MayChange(connection_.GetAccessLevel()) && !isLocked;
}

bool CNfTcpSrvRequests::MayUsePresetsOf(const CNfCoreDescriptor& core) const {
    const int level = connection_.GetAccessLevel();
    return level == 0 || (core.presetName && core.presetName->MayChange(level));
}

// A client that loads a preset from a file, or recalls the backup preset by itself, sets one value after the other and
// then the name. Where no value got through, the preset before it is still in use.
bool CNfTcpSrvRequests::MayApplyPresetTo(const CNfParameter& parameter) const {
    const CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(parameter.instance, parameter.core);
    if (!core || !core->HasPresets()) return true;
    const bool isNameAlone = core->presetName == &parameter && updates_.ofPreset.empty() && updates_.isPresetCut;
    return MayUsePresetsOf(*core) && !isNameAlone;
}

// The values of a preset wait for each other, or two clients could mix theirs.
bool CNfTcpSrvRequests::OnParameterUpdate(const CPackage& package) {
    CPackageReader reader(package);
    const CNfParameter* const parameter = CNfTcpParamUpdate::ReadParameter(reader, tree_);
    const bool isOfPreset = parameter && package.type == eNfTcp_ParameterValue && IsInPresets(*parameter, tree_) &&
                            CNfTcpParamUpdate::IsOfPreset(reader.GetCurrent());
    if (!isOfPreset) return ApplyUpdate(package);
    updates_.presetValues.push_back(package);
    return std::ssize(updates_.presetValues) <= kMostPresetValues;
}

bool CNfTcpSrvRequests::ApplyUpdate(const CPackage& package) {
    CPackageReader reader(package);
    CNfParameter* const parameter = CNfTcpParamUpdate::ReadParameter(reader, tree_);
    if (!parameter) return false;
    const bool isValue = package.type == eNfTcp_ParameterValue;
    // Clients do not know the rules for texts, such as "four hex digits", and their lists may be old.
    const bool isRefusedValue =
        isValue && (IsReadOut(*parameter) || !CNfTcpParamUpdate::HasValidValues(*parameter, reader.GetCurrent()));
    const bool mayChoose = CNfTcpParamUpdate::MayChoose(*parameter, reader.GetCurrent(), connection_.GetAccessLevel());
    if (!mayChoose) {
        NfLog(kLogWarning, "Access level %i may not choose this for %s", connection_.GetAccessLevel(),
              parameter->GetLookupName().c_str());
    }
    const bool isOfPreset = isValue && CNfTcpParamUpdate::IsOfPreset(reader.GetCurrent());
    const bool mayApply = !isOfPreset || MayApplyPresetTo(*parameter);
    if (!MaySet(*parameter) || isRefusedValue || !mayChoose || !mayApply) {
        updates_.isPresetCut |= isOfPreset && mayApply && CNfTcpParamUpdate::IsNew(*parameter, reader.GetCurrent());
        if (isValue) updates_.SendValue(*parameter);
        return true;
    }
    if (isOfPreset) updates_.ofPreset.insert(parameter);
    if (!CNfTcpParamUpdate::ApplyPackage(package.type, *parameter, reader.GetCurrent(), &updates_)) return false;
    if (isValue) updates_.NoteSetByClient(*parameter);
    return true;
}

bool CNfTcpSrvRequests::OnWatch(const CPackage& package) {
    CPackageReader reader(package);
    CNfParameter* const parameter = CNfTcpParamUpdate::ReadParameter(reader, tree_);
    if (!parameter) return false;
    const uint32_t state = reader.ReadU32();
    if (state == kNfTcpShown || state == kNfTcpHidden) updates_.SetWatched(*parameter, state == kNfTcpShown);
    return true;
}

bool CNfTcpSrvRequests::OnParameterRequest(std::span<const uint8_t> run) {
    int code = 0, id = 0;
    std::string name, text;
    const bool isSound = NfForEachItem(run, [&](const CSerialize& in) {
        NfTakeItem(in, NfTcpRequestTag::Code, code);
        NfTakeItem(in, NfTcpRequestTag::Id, id);
        NfTakeItem(in, NfTcpRequestTag::Name, name);
        NfTakeItem(in, NfTcpRequestTag::Value, text);
        return true;
    });
    if (!isSound) return false;

    CSerialize reply;
    const auto answer = [&reply](NfTcpRequestCode answerCode, NfTcpRequestStatus status) {
        reply.AddInt32(NfTcpRequestTag::Code, answerCode);
        reply.AddInt32(NfTcpRequestTag::Status, status);
    };
    if (!name.empty() && code == kNfTcpGet) {
        const CNfParameter* const parameter = tree_.FindParameterBySecondKey(name.c_str());
        answer(kNfTcpGetAnswer, parameter ? kNfTcpDone : kNfTcpNotFound);
        if (parameter)
            reply.AddString(NfTcpRequestTag::Value, parameter->GetPublishedText(connection_.GetAccessLevel()));
    } else if (!name.empty() && (code == kNfTcpSet || code == kNfTcpStep)) {
        answer(kNfTcpSetAnswer, SetByName(name, text, code == kNfTcpStep));
    } else {
        answer(kNfTcpUnknownRequest, kNfTcpNotDone);
    }
    reply.AddString(NfTcpRequestTag::Name, name);
    reply.AddInt32(NfTcpRequestTag::Id, id);
    return connection_.SendPackage(NfTcpPackage(eNfTcp_ParameterReply, reply));
}

NfTcpRequestStatus CNfTcpSrvRequests::SetByName(const std::string& name, const std::string& text, bool isStep) {
    CNfParameter* const parameter = tree_.FindParameterBySecondKey(name.c_str());
    if (!parameter) return kNfTcpNotFound;
    CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(parameter->instance, parameter->core);
    if (core && core->presetName == parameter) {
        return !isStep && MayUsePresetsOf(*core) && core->LoadPreset(text) ? kNfTcpDone : kNfTcpNotDone;
    }
    const bool makesSense = isStep ? parameter->controlType == nfslider : parameter->Accepts(text);
    if (!makesSense || parameter->dataType == nfnodata || IsReadOut(*parameter) || !MaySet(*parameter) ||
        !NfMayChoose(*parameter, text, connection_.GetAccessLevel()))
        return kNfTcpNotDone;
    const bool hasChanged = isStep ? parameter->SetValue(&updates_, Stepped(*parameter, text), NF_CLIENT)
                                   : NfSetByOrder(*parameter, &updates_, text, NF_CLIENT);
    if (hasChanged) updates_.SendValue(*parameter);  // the client has not set its own copy
    return kNfTcpDone;
}

bool CNfTcpSrvRequests::OnPresetRequest(int type, std::span<const uint8_t> run) {
    PresetRequest request;
    CNfParameterList named;
    if (!request.Read(type, run) || !request.ReadParameters(tree_, named)) return false;
    if (!request.manager) return true;
    CNfPresetManager* const manager = tree_.GetPresetManagers().GetItem(*request.manager);
    if (!manager) return false;
    if (request.name.empty()) return true;

    const bool factory = request.factory && connection_.GetAccessLevel() == 0;
    if (type == eNfTcp_PresetDelete) {
        const auto mayUse = [this](const CNfCoreDescriptor* core) { return MayUsePresetsOf(*core); };
        if (std::ranges::any_of(manager->GetCores(), mayUse)) manager->DeletePreset(request.name, factory);
        return true;
    }
    const CNfParameter* const first = named.GetItem(0);
    const CNfCoreDescriptor* const core = first ? tree_.FindCoreDescriptor(first->instance, first->core) : nullptr;
    if (!core || core->manager != manager || !MayUsePresetsOf(*core)) return true;
    CNfParameterList list = PresetParametersAmong(named, *core);
    if (list.GetCount() == 0) return true;
    if (type == eNfTcp_PresetRecall) {
        manager->LoadPreset(request.name, list);
    } else {
        manager->SavePreset(request.name, factory, list);
    }
    return true;
}

// A client that loads a preset from a file, or an old one that recalls the backup preset, says so behind the values
// that it has changed.
bool CNfTcpSrvRequests::OnCoreDescriptorRequest(const CPackage& package) {
    CPackageReader reader(package);
    const bool isRecall = reader.ReadByte() == kNfTcpRecallBackup;
    const auto instance = static_cast<int>(reader.ReadU32());
    CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(instance, static_cast<int>(reader.ReadU32()));
    if (!core) return false;
    bool isSound = true;
    const auto apply = [&] {
        for (const CPackage& value : std::exchange(updates_.presetValues, {})) isSound &= ApplyUpdate(value);
        CompletePreset(*core);
    };
    if (isRecall) {
        if (MayUsePresetsOf(*core)) core->RecallBackup();
    } else if (core->manager) {
        core->manager->DoInOneAct(*core, apply);
    } else {
        apply();
    }
    return isSound;
}

// The values that the client has not changed stay and become part of the backup like any. Only clients are told, not
// the parameters' owners: these would take a switch that stays on for one that has been switched on.
void CNfTcpSrvRequests::CompletePreset(CNfCoreDescriptor& core) {
    const std::set<const CNfParameter*> sent = std::exchange(updates_.ofPreset, {});
    const bool isCut = std::exchange(updates_.isPresetCut, false);
    if (!MayUsePresetsOf(core) || core.IsPresetLocked() || (isCut && sent.empty())) return;  // everything was refused
    CNfParameterList list;
    core.GatherPresetParameters(list);
    for (CNfParameter* const parameter : list) {
        if (parameter->GetLinkMaster() || sent.contains(parameter)) continue;
        parameter->SetModified(&core, false);
        if (!parameter->CopyToStored()) continue;
        parameter->GetTree()->NotifyObjectClients(&core, parameter, NfKind::Changed, nullptr);
    }
    if (isCut && core.presetName) core.presetName->SetValueText(&core, core.GetMarkedName());
    core.Notify(&updates_, CNfCoreDescriptorCallback::PresetApplied);
}
