#pragma once

#include <cstdint>

#include "serialcommdev/cards/CardValues.h"

class CNfBuilder;
class CNfParameterCallback;

namespace serialcommdev {

// What a product makes of its processor card. Idle: the appliance's card is that of the defaults.
struct QM424Capabilities {
    bool hasPresetName = true;  // the card's core has presets of its own
    bool hasHardwareIoPage = true;
    bool hasRegisters = true;  // without: only watchdog, backlight and contacts are served
    bool hasQm432 = true;
    bool isVariant = false;  // bypasses for each rate converter, video delay, DVB-ASI programmes, fan
    bool pollsDevice12 = false, pollsGpio = false;
    bool isAsi = false;  // its video is ASI, not SDI
    bool hasExternalMetadata = false;
    int inputPairs = 5;
    bool hasMasterBypass = true, hasMetadataBypass = true, hasCardSrcBypass = false;
    bool usesSubPages = false;
    bool pollsPower = false, pollsAesInputs = true;
};

// What the operator says is fitted. Read once, when the engine starts.
struct QM424Settings {
    bool isEnabled = false;
    int32_t port = 1, baud = 115200;
    bool reversesBacklight = false;
    int32_t encoders = 0;
    bool hasSimm = false, pollsButtons = false, pollsVolume = false, logsQueries = false;
    bool hasPlus = true, hasPulse = true, hasSdi = true, hasEmbed = true;
};

inline constexpr char kQueueStatusKey[] = "qm424_status1", kCardStatusKey[] = "qm424_status2";
inline constexpr char kSdiEmbedKey[] = "qm424_params.sdi_embed", kClockSourceKey[] = "qm424_params.clock_source";
inline constexpr char kMetadataStateKey[] = "ext_md_title", kMetadataModeKey[] = "ext_md_acmod",
                      kMetadataDialnormKey[] = "ext_md_dialnorm";
inline constexpr int kSdiClockSource = 1;

void DeclareQM424Settings(CNfBuilder& config, QM424Settings& settings);

// All pages that a card of these capabilities and settings has, in the builder's current core.
void DeclareQM424Pages(CNfBuilder& tree, CNfParameterCallback& owner, const QM424Capabilities& capabilities,
                       const QM424Settings& settings, QM424Values& registers, QM432Values& encoders);

}  // namespace serialcommdev
