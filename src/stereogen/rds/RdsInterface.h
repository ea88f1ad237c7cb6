#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "stereogen/rds/RdsModulator.h"
#include "stereogen/settings/RdsSettings.h"

// All that the rest of the system does with the RDS unit of a stereo generator. Everything may be called from any
// thread but where a line says otherwise. Values out of range are ignored. Texts are in the RDS character set
// (rds/text/RdsCharset.h); PS, RadioText and PTYN are scripts (rds/text/RdsScript.h).

class RdsGenerator;

namespace TessalineCorvex {

class RdsCallbacks {
public:
    virtual ~RdsCallbacks() = default;

    // The traffic announcement was switched by automation, or ended by its time-out. In the latter case this is the
    // audio thread: take a note and act elsewhere.
    virtual void OnTaChanged(bool ta) = 0;
};

}  // namespace TessalineCorvex

// Operator values are also kept in RdsSettings and come back when automation goes away; values from automation (UECP)
// only change what is sent.
enum class RdsCaller { Operator, Uecp };

// Run-time status.

void StGen_SetRdsInjectionLevels(RdsGenerator& rds, float stereoPercent, float monoPercent);  // mono < 0: as stereo
float StGen_GetRdsInjectionLevel(const RdsGenerator& rds, bool stereo);
void StGen_SetRdsEnabled(RdsGenerator& rds, int enabled);
int StGen_GetRdsEnabled(const RdsGenerator& rds);  // 1 on, 0 off, -1 never set
void StGen_SetRdsSource(RdsGenerator& rds, int source);
int StGen_GetRdsSource(const RdsGenerator& rds);  // 0 own encoder, 1 or 2 one external input, 3 both, -1 never set

enum RdsExternalState {
    kRdsExternalOk,
    kRdsExternalSyncing,
    kRdsExternalNoSignal,
    kRdsExternalLow,
    kRdsExternalLowInput
};
void StGen_SetExtRdsState(RdsGenerator& rds, bool signal, bool level, bool syncing, float errorRatio);
int StGen_GetExtRdsState(const RdsGenerator& rds);      // -1 never set
float StGen_GetExtRdsQuality(const RdsGenerator& rds);  // error ratio, 0 is best
const char* StGen_GetRdsLibraryVersion();

void StGen_SetRdsCallbacks(RdsGenerator& rds, TessalineCorvex::RdsCallbacks* callbacks);
void StGen_SetRdsGeneratorFlag(RdsGenerator& rds, bool extendedMode);  // 1A, ODA, 15B and custom sequences
bool StGen_GetRdsGeneratorFlag(const RdsGenerator& rds);
void StGen_SetRdsGroupOption(RdsGenerator& rds, bool translateTexts);  // on for texts that are still Windows-1252

// Sends the stored settings again in place of what automation had set.
void StGen_ApplyStoredSettings(RdsGenerator& rds);

// Programme service and flags.

void StGen_SetPi(RdsGenerator& rds, int pi, RdsCaller caller = RdsCaller::Operator);
void StGen_SetPty(RdsGenerator& rds, int code, RdsCaller caller = RdsCaller::Operator);

// Any of the flags in RdsValues; a new one needs no operation of its own.
void StGen_SetRdsFlag(RdsGenerator& rds, CNfShared<bool> RdsValues::*flag, bool on, RdsCaller caller);

inline void StGen_SetTp(RdsGenerator& rds, bool tp, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::tp, tp, caller);
}
inline void StGen_SetMusicSpeech(RdsGenerator& rds, bool music, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::music, music, caller);
}
inline void StGen_SetStereoFlag(RdsGenerator& rds, bool stereo, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::stereo, stereo, caller);
}
inline void StGen_SetArtificialHead(RdsGenerator& rds, bool on, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::artificialHead, on, caller);
}
inline void StGen_SetCompressed(RdsGenerator& rds, bool on, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::compressed, on, caller);
}
inline void StGen_SetDynamicPty(RdsGenerator& rds, bool on, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::dynamicPty, on, caller);
}
inline void StGen_SetRtEnabled(RdsGenerator& rds, bool enabled, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::rtEnabled, enabled, caller);
}
inline void StGen_SetPtynEnabled(RdsGenerator& rds, bool enabled, RdsCaller caller = RdsCaller::Operator) {
    StGen_SetRdsFlag(rds, &RdsValues::ptynEnabled, enabled, caller);
}

// Traffic announcement. sender is the callbacks object that need not hear of its own change.
void StGen_SetTa(RdsGenerator& rds, bool ta, RdsCaller caller = RdsCaller::Operator,
                 const TessalineCorvex::RdsCallbacks* sender = nullptr);
void StGen_SetTaTimeout(RdsGenerator& rds, float seconds, RdsCaller caller = RdsCaller::Operator);
void StGen_SetTaTimeoutEnabled(RdsGenerator& rds, bool enabled, RdsCaller caller = RdsCaller::Operator);

// Texts. immediate: the script on air ends at the next page or message instead of at its own end.

void StGen_SetPsText(RdsGenerator& rds, std::string_view script, bool immediate,
                     RdsCaller caller = RdsCaller::Operator);
void StGen_SetRtText(RdsGenerator& rds, std::string_view script, bool immediate,
                     RdsCaller caller = RdsCaller::Operator);
void StGen_SetPtyn(RdsGenerator& rds, std::string_view script, RdsCaller caller = RdsCaller::Operator);
uint32_t StGen_GetRtTextNumber(const RdsGenerator& rds);  // another one whenever somebody has set the RadioText
void StGen_SetClockTimeEnabled(RdsGenerator& rds, bool enabled);
bool StGen_GetClockTimeEnabled(const RdsGenerator& rds);

// How long a group takes from here to the antenna: the minute is sent earlier by this much. 0 at first.
void StGen_SetClockTimeLead(RdsGenerator& rds, int milliseconds);

// What is on air. changed tells whether the text is another one than at the last call. False when there is none.
bool StGen_GetCurrentPsText(RdsGenerator& rds, std::string& text, bool& changed);
bool StGen_GetCurrentRtText(RdsGenerator& rds, std::string& text, bool& changed);
bool StGen_GetCurrentCtText(RdsGenerator& rds, std::string& text, bool& changed);

// Alternative frequencies. Codes: 1 to 204 are 87.6 to 107.9 MHz, 205 and up LF and MF channels, -1 none.

void StGen_SetAf(RdsGenerator& rds, int index, int code, RdsCaller caller = RdsCaller::Operator);
void StGen_SetAfMethod(RdsGenerator& rds, int method, RdsCaller caller = RdsCaller::Operator);  // 0 A, 2 B

// kind 0 main frequency, 1 same programme, 2 regional variants. The number of frequencies taken, plus 1024 (more than
// one main frequency) or 2048 (out of range); 3072 for an unknown kind or network.
int StGen_SetAfMethodBList(RdsGenerator& rds, int network, int kind, std::string_view text);
void StGen_SetUecpAfListActive(RdsGenerator& rds, bool active);
void StGen_SetUecpAfByte(RdsGenerator& rds, int position, uint8_t byte);

// Slow labelling (group 1A). Variant 0 extended country code, 3 language, 7 emergency warning; -1: not sent.
void StGen_SetSlowLabeling(RdsGenerator& rds, int variant, int value, RdsCaller caller = RdsCaller::Operator);
void StGen_SetProgrammeItemNumber(RdsGenerator& rds, int pin, RdsCaller caller = RdsCaller::Operator);
void StGen_SetLinkageActuator(RdsGenerator& rds, bool on, RdsCaller caller = RdsCaller::Operator);

// Group sequences such as "0A,2A 14A"; the second kind lists substitutes, "3A 11A 12A/5A 6A". The number of entries, or
// minus the position (from 1) of the character that is wrong; the sequence is empty then.
void StGen_SetCustomGroupSequence(RdsGenerator& rds, bool on);
int StGen_SetGroupSequence(RdsGenerator& rds, std::string_view text);
int StGen_SetExtGroupSequence(RdsGenerator& rds, std::string_view text);

// Open data. b are the five free bits of block B. kind 0 send once, 2 repeat for ever, 3 forget what is repeated.
void StGen_QueueOdaGroup(RdsGenerator& rds, int type, int version, int kind, int b, int c, int d);
void StGen_QueueOdaRegistration(RdsGenerator& rds, int b, int d, int kind, int c);

// Other networks (EON), the operator's ten slots. A slot with a programme service number (0 to 255) shares the entry
// that UECP addresses by that number.

void StGen_SetEonEnabled(RdsGenerator& rds, bool enabled);
void StGen_SetEonFilterPsn(RdsGenerator& rds, bool on);  // only numbers that an enabled slot has
void StGen_SetEonSlotEnabled(RdsGenerator& rds, int slot, bool enabled);
void StGen_SetEonSlotPsn(RdsGenerator& rds, int slot, int psn);
void StGen_SetEonPi(RdsGenerator& rds, int slot, int pi);
void StGen_SetEonPs(RdsGenerator& rds, int slot, std::string_view ps);
void StGen_SetEonPty(RdsGenerator& rds, int slot, int pty);
void StGen_SetEonTp(RdsGenerator& rds, int slot, bool tp);
void StGen_SetEonTa(RdsGenerator& rds, int slot, bool ta);
void StGen_SetEonPin(RdsGenerator& rds, int slot, int pin);
void StGen_SetEonLinkage(RdsGenerator& rds, int slot, int linkage);
void StGen_SetEonHasLinkage(RdsGenerator& rds, int slot, bool has);
void StGen_SetEonHasPin(RdsGenerator& rds, int slot, bool has);
void StGen_SetEon14bBurst(RdsGenerator& rds, int slot, bool on);

// "4 105.3 104.8" (list), "5 105.3 98.1" (mapped frequencies, 5 to 9). The number of values read; minus the position of
// a wrong character; or one of the errors.
inline constexpr int kEonAfIncomplete = -3073, kEonAfBadMethod = -3074, kEonAfBadFrequency = -3075;
int StGen_SetEonAfList(RdsGenerator& rds, int slot, std::string_view text);

// Other networks by their programme service number, from UECP.
void StGen_UecpSetEonPi(RdsGenerator& rds, int entry, int pi);
void StGen_UecpSetEonPs(RdsGenerator& rds, int entry, std::string_view ps);
void StGen_UecpSetEonPty(RdsGenerator& rds, int entry, int pty);
void StGen_UecpSetEonTp(RdsGenerator& rds, int entry, bool tp);
void StGen_UecpSetEonTa(RdsGenerator& rds, int entry, bool ta);
void StGen_UecpSetEonPin(RdsGenerator& rds, int entry, int pin);
void StGen_UecpSetEonLinkage(RdsGenerator& rds, int entry, int linkage);
void StGen_SetEonVariantFlags(RdsGenerator& rds, int entry, bool ps, bool af, bool linkage, bool pty, bool pin,
                              bool burst14b);

// The modulator (RdsModulator.h).

void StGen_SetModulatorRate(RdsGenerator& rds, double rate);  // on the thread that takes the samples
float StGen_GetRdsCarrierPhaseOffset(const RdsGenerator& rds);
void StGen_SetRdsOutputEnabled(RdsGenerator& rds, bool enabled);
void StGen_PushExternalSample(RdsGenerator& rds, const RdsSample& sample);  // one producer

// --- Idle: no program switches these on ---

void StGen_SetPilot31250(RdsGenerator& rds, bool on);
bool StGen_GetPilot31250(const RdsGenerator& rds);

// Pilot phase of the last sample in cycles, 0 to 1. Before the first sample the former is -1 and the latter 0.
float StGen_GetPilotPhase(const RdsGenerator& rds);
float StGen_GetReferencePhase(const RdsGenerator& rds);
