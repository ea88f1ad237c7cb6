#include "stereogen/rds/RdsInterface.h"

#include <algorithm>

#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsListText.h"

namespace {

constexpr size_t kScriptLength = 8191;
constexpr size_t kSequenceLength = 1023;
constexpr size_t kAfListLength = 1439;
constexpr size_t kEonAfListLength = 3072;
constexpr size_t kEonPsLength = 8;

constexpr int kMaxAfFrequencies = 219;
constexpr int kMaxEonNumbers = 1023;
constexpr int kLastLowBandEntry = 339;

constexpr int kSeveralMainFrequencies = 1024;
constexpr int kOutOfRange = 2048;
constexpr int kUnknownList = 3072;

bool IsBelow(int index, int count) {
    return index >= 0 && index < count;
}

template <class T>
void Apply(RdsCaller caller, CNfShared<T>& stored, CNfShared<T>& live, T value) {
    if (caller == RdsCaller::Operator) stored = value;
    live = value;
}

template <class T>
void SetValue(RdsGenerator& rds, CNfShared<T> RdsValues::*field, T value, RdsCaller caller) {
    Apply(caller, rds.settings.*field, rds.encoder->service.*field, value);
}

void SetText(RdsGenerator& rds, RdsEncoder::TextKind kind, std::string RdsSettings::*stored, std::string_view script,
             bool immediate, RdsCaller caller) {
    script = script.substr(0, kScriptLength);
    if (caller == RdsCaller::Operator) {
        std::lock_guard lock(rds.settingsMutex);
        rds.settings.*stored = script;
    }
    rds.encoder->SetText(kind, script, immediate);
}

// The lists of an operator's slot, from the stored text.
int FillAfItems(EonEntry& entry, const std::string& text) {
    entry.afCount = 0;
    std::vector<int> tenths;
    const int count = ParseTenths(text, kMaxEonNumbers, tenths);
    if (count < 0) return count;
    std::vector<EonAfItem> items;
    if (const int error = BuildEonAfItems(tenths, items)) return error;
    const size_t fitting = std::min<size_t>(items.size(), EonEntry::kAfItems);
    std::copy_n(items.begin(), fitting, entry.afItems.begin());
    entry.afCount.store(static_cast<int>(fitting), std::memory_order_release);
    return count;
}

void FillEntry(EonGroupGenerator& eon, int slot, const RdsSettings::EonSlot& stored) {
    const int index = eon.EntryOfSlot(slot);
    EonEntry& entry = eon.GetEntry(index);
    entry.SetPs(stored.ps);
    entry.pi = stored.pi;
    entry.tp = stored.tp;
    entry.pty = stored.pty;
    entry.pin = stored.pin;
    entry.linkage = stored.linkage;
    entry.sendLinkage = stored.hasLinkage;
    entry.burst14b = stored.burst14b;
    FillAfItems(entry, stored.afList);
    eon.SetEntryTa(index, stored.ta);
}

// Entries that no slot fills any more become empty, the others are the last such slot's.
void RefillEntry(RdsGenerator& rds, int index) {
    EonGroupGenerator& eon = rds.encoder->eon;
    for (int slot = kRdsEonSlots - 1; slot >= 0; --slot) {
        if (eon.EntryOfSlot(slot) == index) return FillEntry(eon, slot, rds.settings.eon[slot]);
    }
    eon.GetEntry(index).Clear();
}

template <class T>
void SetSlot(RdsGenerator& rds, int slot, T RdsSettings::EonSlot::*stored, CNfShared<T> EonEntry::*live, T value) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.eon[slot].*stored = value;
    EonGroupGenerator& eon = rds.encoder->eon;
    eon.GetEntry(eon.EntryOfSlot(slot)).*live = value;
}

template <class T>
void SetEntry(RdsGenerator& rds, int entry, CNfShared<T> EonEntry::*live, T value) {
    if (IsBelow(entry, EonGroupGenerator::kNumberedEntries)) rds.encoder->eon.GetEntry(entry).*live = value;
}

}  // namespace

// Run-time status.

void StGen_SetRdsInjectionLevels(RdsGenerator& rds, float stereoPercent, float monoPercent) {
    rds.status.stereoLevel = stereoPercent;
    rds.status.monoLevel = monoPercent < 0 ? stereoPercent : monoPercent;
}

float StGen_GetRdsInjectionLevel(const RdsGenerator& rds, bool stereo) {
    return stereo ? rds.status.stereoLevel : rds.status.monoLevel;
}

void StGen_SetRdsEnabled(RdsGenerator& rds, int enabled) {
    rds.status.enabled = enabled;
}
int StGen_GetRdsEnabled(const RdsGenerator& rds) {
    return rds.status.enabled;
}
void StGen_SetRdsSource(RdsGenerator& rds, int source) {
    rds.status.source = source;
}
int StGen_GetRdsSource(const RdsGenerator& rds) {
    return rds.status.source;
}

void StGen_SetExtRdsState(RdsGenerator& rds, bool signal, bool level, bool syncing, float errorRatio) {
    int state = kRdsExternalNoSignal;
    if (signal && level) state = syncing ? kRdsExternalSyncing : kRdsExternalOk;
    if (signal && !level) state = syncing ? kRdsExternalLowInput : kRdsExternalLow;
    rds.status.externalState = state;
    rds.status.externalErrorRatio = errorRatio;
}

int StGen_GetExtRdsState(const RdsGenerator& rds) {
    return rds.status.externalState;
}
float StGen_GetExtRdsQuality(const RdsGenerator& rds) {
    return rds.status.externalErrorRatio;
}
const char* StGen_GetRdsLibraryVersion() {
    return "1.520";
}

void StGen_SetRdsCallbacks(RdsGenerator& rds, TessalineCorvex::RdsCallbacks* callbacks) {
    rds.encoder->SetCallbacks(callbacks);
}

void StGen_SetRdsGeneratorFlag(RdsGenerator& rds, bool extendedMode) {
    rds.encoder->service.extendedMode = extendedMode;
}
bool StGen_GetRdsGeneratorFlag(const RdsGenerator& rds) {
    return rds.encoder->service.extendedMode;
}
void StGen_SetRdsGroupOption(RdsGenerator& rds, bool translateTexts) {
    rds.encoder->service.translateTexts = translateTexts;
}

void StGen_ApplyStoredSettings(RdsGenerator& rds) {
    std::lock_guard lock(rds.settingsMutex);
    const RdsSettings& stored = rds.settings;
    RdsEncoder& encoder = *rds.encoder;
    RdsService& service = encoder.service;

    static_cast<RdsValues&>(service) = stored;
    service.uecpAfListActive = false;
    encoder.oda.QueueForgetAllRepeats();  // RadioText Plus tags, for one, belong to the texts that go
    if (service.ta != stored.ta) encoder.SetTa(stored.ta, nullptr);

    encoder.SetText(RdsEncoder::kPs, stored.psText, true);
    encoder.SetText(RdsEncoder::kRt, stored.rtText, true);
    encoder.SetText(RdsEncoder::kPtyn, stored.ptynText, true);

    for (int entry = 0; entry < EonGroupGenerator::kNumberedEntries; ++entry) {
        encoder.eon.GetEntry(entry).SwitchAllOn();
        RefillEntry(rds, entry);
    }
}

// Programme service and flags.

void StGen_SetPi(RdsGenerator& rds, int pi, RdsCaller caller) {
    if (IsBelow(pi, 0x10000)) SetValue(rds, &RdsValues::pi, pi, caller);
}
void StGen_SetPty(RdsGenerator& rds, int code, RdsCaller caller) {
    if (IsBelow(code, 32)) SetValue(rds, &RdsValues::pty, code, caller);
}
void StGen_SetRdsFlag(RdsGenerator& rds, CNfShared<bool> RdsValues::*flag, bool on, RdsCaller caller) {
    SetValue(rds, flag, on, caller);
}

void StGen_SetTa(RdsGenerator& rds, bool ta, RdsCaller caller, const TessalineCorvex::RdsCallbacks* sender) {
    if (caller == RdsCaller::Operator) rds.settings.ta = ta;
    rds.encoder->SetTa(ta, sender);
}
void StGen_SetTaTimeout(RdsGenerator& rds, float seconds, RdsCaller caller) {
    if (!(seconds >= 0 && seconds <= 86400)) return;
    if (caller == RdsCaller::Operator) rds.settings.taTimeout = seconds;
    rds.encoder->SetTaTimeout(static_cast<int>(seconds));
}
void StGen_SetTaTimeoutEnabled(RdsGenerator& rds, bool enabled, RdsCaller caller) {
    Apply(caller, rds.settings.taTimeoutEnabled, rds.encoder->taTimeoutEnabled, enabled);
}

// Texts.

void StGen_SetPsText(RdsGenerator& rds, std::string_view script, bool immediate, RdsCaller caller) {
    SetText(rds, RdsEncoder::kPs, &RdsSettings::psText, script, immediate, caller);
}
void StGen_SetRtText(RdsGenerator& rds, std::string_view script, bool immediate, RdsCaller caller) {
    SetText(rds, RdsEncoder::kRt, &RdsSettings::rtText, script, immediate, caller);
}
void StGen_SetPtyn(RdsGenerator& rds, std::string_view script, RdsCaller caller) {
    SetText(rds, RdsEncoder::kPtyn, &RdsSettings::ptynText, script, false, caller);
}
uint32_t StGen_GetRtTextNumber(const RdsGenerator& rds) {
    return rds.encoder->GetTextNumber(RdsEncoder::kRt);
}
void StGen_SetClockTimeEnabled(RdsGenerator& rds, bool enabled) {
    rds.encoder->clockTimeEnabled = enabled;
}
bool StGen_GetClockTimeEnabled(const RdsGenerator& rds) {
    return rds.encoder->clockTimeEnabled;
}
void StGen_SetClockTimeLead(RdsGenerator& rds, int milliseconds) {
    rds.encoder->clockLeadMs = milliseconds;
}

bool StGen_GetCurrentPsText(RdsGenerator& rds, std::string& text, bool& changed) {
    rds.encoder->GetCurrentText(RdsEncoder::kPs, text, changed);
    return true;
}
bool StGen_GetCurrentRtText(RdsGenerator& rds, std::string& text, bool& changed) {
    rds.encoder->GetCurrentText(RdsEncoder::kRt, text, changed);
    return true;
}
bool StGen_GetCurrentCtText(RdsGenerator& rds, std::string& text, bool& changed) {
    return rds.encoder->GetCurrentClockText(text, changed);
}

// Alternative frequencies.

void StGen_SetAf(RdsGenerator& rds, int index, int code, RdsCaller caller) {
    if (!IsBelow(index, kRdsAfEntries)) return;
    if (code < 1 || code > kLastLowBandEntry) code = -1;
    Apply(caller, rds.settings.af[index], rds.encoder->service.af[index], code);
    if (caller == RdsCaller::Operator) rds.encoder->service.uecpAfListActive = false;
}

void StGen_SetAfMethod(RdsGenerator& rds, int method, RdsCaller caller) {
    SetValue(rds, &RdsValues::afMethod, method, caller);
    if (caller == RdsCaller::Operator) rds.encoder->service.uecpAfListActive = false;
}

int StGen_SetAfMethodBList(RdsGenerator& rds, int network, int kind, std::string_view text) {
    if (!IsBelow(network, kRdsAfNetworks) || !IsBelow(kind, 3)) return kUnknownList;
    text = text.substr(0, kAfListLength);
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.afMethodB[network][kind] = text;
    rds.encoder->service.uecpAfListActive = false;
    RdsService::AfNetwork& live = rds.encoder->service.afNetworks[network];

    std::vector<int> tenths;
    const int count = ParseTenths(text, kMaxAfFrequencies, tenths);
    if (kind == 0) {
        const int code = count == 1 ? AfCodeOfTenths(tenths[0]) : 0;
        live.mainCode = code ? code : -1;
        return count > 1 ? kSeveralMainFrequencies : code ? 1 : kOutOfRange;
    }
    auto& set = live.sets[kind - 1];
    set.fill(false);
    if (count < 0) return 0;
    int added = 0;
    for (int frequency : tenths) {
        const int code = AfCodeOfTenths(frequency);
        if (code) set[code] = true;
        added += code != 0;
    }
    return added + (added < count ? kOutOfRange : 0);
}

void StGen_SetUecpAfListActive(RdsGenerator& rds, bool active) {
    rds.encoder->service.uecpAfListActive = active;
}
void StGen_SetUecpAfByte(RdsGenerator& rds, int position, uint8_t byte) {
    auto& list = rds.encoder->service.uecpAfList;
    if (IsBelow(position, static_cast<int>(list.size()))) list[position] = byte;
}

// Slow labelling.

void StGen_SetSlowLabeling(RdsGenerator& rds, int variant, int value, RdsCaller caller) {
    if (!IsBelow(variant, 8) || value > 0xFFF) return;
    Apply(caller, rds.settings.slowLabeling[variant], rds.encoder->service.slowLabeling[variant], std::max(value, -1));
}
void StGen_SetProgrammeItemNumber(RdsGenerator& rds, int pin, RdsCaller caller) {
    if (pin > 0xFFFF) return;
    if (pin != rds.encoder->service.programmeItemNumber) rds.encoder->slowLabeling.RequestFastRepeats();
    SetValue(rds, &RdsValues::programmeItemNumber, pin, caller);
}
void StGen_SetLinkageActuator(RdsGenerator& rds, bool on, RdsCaller caller) {
    if (on != rds.encoder->service.linkageActuator) rds.encoder->slowLabeling.RequestFastRepeats();
    SetValue(rds, &RdsValues::linkageActuator, on, caller);
}

// Group sequences.

void StGen_SetCustomGroupSequence(RdsGenerator& rds, bool on) {
    Apply(RdsCaller::Operator, rds.settings.customGroupSequence, rds.encoder->customSequence, on);
}

int StGen_SetGroupSequence(RdsGenerator& rds, std::string_view text) {
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.groupSequence = text.substr(0, kSequenceLength);
    const int result = ParseGroupSequence(rds.settings.groupSequence, rds.groupSequence);
    rds.encoder->SetGroupSequence(rds.groupSequence);
    return result;
}

int StGen_SetExtGroupSequence(RdsGenerator& rds, std::string_view text) {
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.extGroupSequence = text.substr(0, kSequenceLength);
    const int result = ParseGroupSubstitutes(rds.settings.extGroupSequence, rds.groupSequence);
    rds.encoder->SetGroupSequence(rds.groupSequence);
    return result;
}

// Open data.

void StGen_QueueOdaGroup(RdsGenerator& rds, int type, int version, int kind, int b, int c, int d) {
    if (!IsBelow(type, 16) || !IsBelow(version, 2)) return;
    rds.encoder->oda.QueueOda(type, version,
                              {.kind = static_cast<uint8_t>(kind),
                               .b = static_cast<uint8_t>(b & 31),
                               .c = static_cast<uint16_t>(c),
                               .d = static_cast<uint16_t>(d)});
}
void StGen_QueueOdaRegistration(RdsGenerator& rds, int b, int d, int kind, int c) {
    StGen_QueueOdaGroup(rds, 3, 0, kind, b, c, d);
}

// Other networks, the operator's slots.

void StGen_SetEonEnabled(RdsGenerator& rds, bool enabled) {
    Apply(RdsCaller::Operator, rds.settings.eonEnabled, rds.encoder->eon.enabled, enabled);
}
void StGen_SetEonFilterPsn(RdsGenerator& rds, bool on) {
    Apply(RdsCaller::Operator, rds.settings.eonFilterPsn, rds.encoder->eon.filterPsn, on);
}

void StGen_SetEonSlotEnabled(RdsGenerator& rds, int slot, bool enabled) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.eon[slot].enabled = enabled;
    rds.encoder->eon.slots[slot].enabled = enabled;
}

void StGen_SetEonSlotPsn(RdsGenerator& rds, int slot, int psn) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    if (!IsBelow(psn, EonGroupGenerator::kNumberedEntries)) psn = -1;
    std::lock_guard lock(rds.settingsMutex);
    EonGroupGenerator& eon = rds.encoder->eon;
    const int oldEntry = eon.EntryOfSlot(slot);
    rds.settings.eon[slot].psn = psn;
    eon.slots[slot].psn = psn;
    if (eon.EntryOfSlot(slot) != oldEntry) RefillEntry(rds, oldEntry);
    FillEntry(eon, slot, rds.settings.eon[slot]);
}

void StGen_SetEonPi(RdsGenerator& rds, int slot, int pi) {
    if (IsBelow(pi, 0x10000)) SetSlot(rds, slot, &RdsSettings::EonSlot::pi, &EonEntry::pi, pi);
}
void StGen_SetEonPs(RdsGenerator& rds, int slot, std::string_view ps) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.eon[slot].ps = ps.substr(0, kEonPsLength);
    rds.encoder->eon.GetEntry(rds.encoder->eon.EntryOfSlot(slot)).SetPs(ps);
}
void StGen_SetEonPty(RdsGenerator& rds, int slot, int pty) {
    if (IsBelow(pty, 32)) SetSlot(rds, slot, &RdsSettings::EonSlot::pty, &EonEntry::pty, pty);
}
void StGen_SetEonTp(RdsGenerator& rds, int slot, bool tp) {
    SetSlot(rds, slot, &RdsSettings::EonSlot::tp, &EonEntry::tp, tp);
}
void StGen_SetEonTa(RdsGenerator& rds, int slot, bool ta) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.eon[slot].ta = ta;
    rds.encoder->eon.SetEntryTa(rds.encoder->eon.EntryOfSlot(slot), ta);
}
void StGen_SetEonPin(RdsGenerator& rds, int slot, int pin) {
    if (pin <= 0xFFFF) SetSlot(rds, slot, &RdsSettings::EonSlot::pin, &EonEntry::pin, pin);
}
void StGen_SetEonLinkage(RdsGenerator& rds, int slot, int linkage) {
    if (IsBelow(linkage, 0x10000)) SetSlot(rds, slot, &RdsSettings::EonSlot::linkage, &EonEntry::linkage, linkage);
}
void StGen_SetEonHasLinkage(RdsGenerator& rds, int slot, bool has) {
    SetSlot(rds, slot, &RdsSettings::EonSlot::hasLinkage, &EonEntry::sendLinkage, has);
}
void StGen_SetEonHasPin(RdsGenerator& rds, int slot, bool has) {
    if (!IsBelow(slot, kRdsEonSlots)) return;
    std::lock_guard lock(rds.settingsMutex);
    rds.settings.eon[slot].hasPin = has;
}
void StGen_SetEon14bBurst(RdsGenerator& rds, int slot, bool on) {
    SetSlot(rds, slot, &RdsSettings::EonSlot::burst14b, &EonEntry::burst14b, on);
}

int StGen_SetEonAfList(RdsGenerator& rds, int slot, std::string_view text) {
    if (!IsBelow(slot, kRdsEonSlots)) return 0;
    std::lock_guard lock(rds.settingsMutex);
    std::string& stored = rds.settings.eon[slot].afList;
    stored = text.substr(0, kEonAfListLength);
    return FillAfItems(rds.encoder->eon.GetEntry(rds.encoder->eon.EntryOfSlot(slot)), stored);
}

// Other networks by number.

void StGen_UecpSetEonPi(RdsGenerator& rds, int entry, int pi) {
    SetEntry(rds, entry, &EonEntry::pi, pi & 0xFFFF);
}
void StGen_UecpSetEonPs(RdsGenerator& rds, int entry, std::string_view ps) {
    if (IsBelow(entry, EonGroupGenerator::kNumberedEntries)) rds.encoder->eon.GetEntry(entry).SetPs(ps);
}
void StGen_UecpSetEonPty(RdsGenerator& rds, int entry, int pty) {
    if (IsBelow(pty, 32)) SetEntry(rds, entry, &EonEntry::pty, pty);
}
void StGen_UecpSetEonTp(RdsGenerator& rds, int entry, bool tp) {
    SetEntry(rds, entry, &EonEntry::tp, tp);
}
void StGen_UecpSetEonTa(RdsGenerator& rds, int entry, bool ta) {
    if (IsBelow(entry, EonGroupGenerator::kNumberedEntries)) rds.encoder->eon.SetEntryTa(entry, ta);
}
void StGen_UecpSetEonPin(RdsGenerator& rds, int entry, int pin) {
    SetEntry(rds, entry, &EonEntry::pin, pin & 0xFFFF);
}
void StGen_UecpSetEonLinkage(RdsGenerator& rds, int entry, int linkage) {
    SetEntry(rds, entry, &EonEntry::linkage, linkage & 0xFFFF);
}

void StGen_SetEonVariantFlags(RdsGenerator& rds, int entry, bool ps, bool af, bool linkage, bool pty, bool pin,
                              bool burst14b) {
    SetEntry(rds, entry, &EonEntry::sendPs, ps);
    SetEntry(rds, entry, &EonEntry::sendAf, af);
    SetEntry(rds, entry, &EonEntry::sendLinkage, linkage);
    SetEntry(rds, entry, &EonEntry::sendPty, pty);
    SetEntry(rds, entry, &EonEntry::sendPin, pin);
    SetEntry(rds, entry, &EonEntry::burst14b, burst14b);
}

// Modulator.

void StGen_SetModulatorRate(RdsGenerator& rds, double rate) {
    rds.modulator.SetRate(rate);
}
void StGen_SetPilot31250(RdsGenerator& rds, bool on) {
    rds.modulator.SetPilot31250(on);
}
bool StGen_GetPilot31250(const RdsGenerator& rds) {
    return rds.modulator.GetPilot31250();
}
float StGen_GetRdsCarrierPhaseOffset(const RdsGenerator& rds) {
    return rds.modulator.GetCarrierPhaseOffset();
}
void StGen_SetRdsOutputEnabled(RdsGenerator& rds, bool enabled) {
    rds.modulator.SetOutputEnabled(enabled);
}
void StGen_PushExternalSample(RdsGenerator& rds, const RdsSample& sample) {
    rds.modulator.PushExternalSample(sample);
}
float StGen_GetPilotPhase(const RdsGenerator& rds) {
    return rds.modulator.GetPilotPhase();
}
float StGen_GetReferencePhase(const RdsGenerator& rds) {
    return std::max(rds.modulator.GetPilotPhase(), 0.0f);
}
