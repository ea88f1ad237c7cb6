#include "serialcommdev/cards/ParameterHandlers.h"

#include <initializer_list>
#include <span>
#include <utility>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "serialcommdev/cards/QM424_Handler.h"

namespace serialcommdev {
namespace {

struct Field {
    int firstBit, width;
    int value;
};

uint32_t Pack(std::initializer_list<Field> fields, uint32_t constantBits = 0) {
    uint32_t word = constantBits;
    for (const Field& field : fields) {
        word |= (static_cast<uint32_t>(field.value) & ((1U << field.width) - 1)) << field.firstBit;
    }
    return word;
}

int PackFlags(const std::array<bool, 4>& flags) {
    return flags[0] | flags[1] << 1 | flags[2] << 2 | flags[3] << 3;
}

// The standard card's codes for the choices of an SDI output, in the order in which they are offered.
constexpr uint8_t kOutputCodes[] = {0, 1, 2, 3, 4, 16, 17, 8, 9, 10, 11, 12, 13, 14, 15, 31, 5, 6, 7};

uint32_t PackOutputs(std::span<const uint8_t> sources, bool isVariant) {
    uint32_t word = 0;
    for (size_t i = 0; i < sources.size(); ++i) {
        const uint8_t mapped = sources[i] < std::size(kOutputCodes) ? kOutputCodes[sources[i]] : 0;
        word |= uint32_t{isVariant ? sources[i] : mapped} << (8 * i);
    }
    return word;
}

std::vector<CFPGA_Command> MakeRegisters(const QM424Values& v, uint8_t registerConstant, bool isVariant) {
    constexpr int kLastSdiInput = 8, kLastPlainLine = 6;
    const auto& in = v.inputSource;
    return {
        {0x8001, Pack({{0, 2, v.clockSource},
                       {2, 1, !v.aesValidity},
                       {3, 1, v.aesNonAudio},
                       {7, 1, v.qm440Buttons},
                       {8, 4, in[0]},
                       {12, 4, in[1]},
                       {16, 4, in[2]},
                       {20, 4, in[3]},
                       {24, 4, in[4] > kLastSdiInput ? 0 : in[4]}},
                      0x40)},
        {0x8002, Pack({{4, 2, v.metadataSource},
                       {6, 6, v.vancLine + (v.vancLine > kLastPlainLine)},
                       {12, 1, v.vancAsync},
                       {13, 1, v.sdiEmbed},
                       {15, 1, v.spare.r8002Bit15},
                       {16, 8, v.vancDid},
                       {24, 8, v.vancSdid}},
                      0x0D)},
        {0x8003, PackOutputs(std::span(v.outputSource).first(4), isVariant)},
        {0x8004, PackOutputs(std::span(v.outputSource).last(4), isVariant)},
        {0x8005, Pack({{16, 4, v.simmSource},
                       {20, 2, v.spare.r8005Bit20},
                       {22, 1, v.cardSrcBypass && !isVariant},
                       {24, 4, v.spare.r8005Bit24}},
                      0x9E8C)},
        {0x8006, Pack({{8, 1, v.spare.r8006Bit8},
                       {9, 1, v.spare.r8006Bit9},
                       {11, 1, v.spare.r8006Bit11},
                       {12, 4, v.spare.r8006Bit12},
                       {16, 8, registerConstant}},
                      0x400)},
    };
}

std::vector<CFPGA_Command> MakeVariantRegisters(const QM424Values& v) {
    return {
        {0x8009, Pack({{0, 4, PackFlags(v.aesSrcBypass)},
                       {4, 4, PackFlags(v.auxSrcBypass)},
                       {8, 8, v.fanSpeed},
                       {16, 8, v.spare.r8009Bit16},
                       {24, 8, v.spare.r8009Bit24}})},
        {0x8010, Pack({{0, 16, v.videoDelayMs}, {16, 16, v.videoDelayUs}})},
        {0x8011, Pack({{0, 13, v.asiPid[0]},
                       {13, 13, v.asiPid[1]},
                       {27, 1, v.spare.r8011Bit27},
                       {28, 4, PackFlags(v.asiInsertion)}})},
        {0x8012, Pack({{0, 13, v.asiPid[2]}, {13, 13, v.asiPid[3]}})},
    };
}

struct Qm432Setting {
    int category, parameter, value;
};
constexpr Qm432Setting kQm432Constants[] = {{3, 0, 5},  {1, 10, 0}, {3, 49, 0}, {3, 50, 0}, {3, 51, 0}, {3, 52, 0},
                                            {3, 53, 0}, {3, 54, 0}, {3, 20, 3}, {3, 21, 3}, {3, 24, 1}, {3, 25, 1}};
constexpr int kFormatCodes[] = {1, 0, 3, 4, 5};  // by QM432Values::Format

// Settings that are sent together when any of them has changed.
using Qm432Group = std::vector<Qm432Setting>;

std::vector<Qm432Group> MakeEncoderSettings(const QM432Values::Encoder& encoder, int i) {
    const int metadata = 8 + i;
    const bool hasLfe = encoder.codingMode == QM432Values::kFiveOneMode;
    return {
        {{3, 1 + i, encoder.format < std::size(kFormatCodes) ? kFormatCodes[encoder.format] : kFormatCodes[0]}},
        {{3, 9 + i, encoder.digitalRate + 3}},
        {{3, 5 + i, encoder.plusRate}},
        {{3, 16 + i, encoder.pulseRate + 10}},
        {{metadata, 3, hasLfe ? encoder.codingMode : encoder.codingMode + 1}, {metadata, 7, hasLfe}},
        {{metadata, 8, encoder.dialnorm}},
        {{metadata, 37, 1}, {metadata, 38, encoder.lineMode}},
        {{metadata, 34, 1}, {metadata, 35, encoder.rfMode}},
        {{6, i, encoder.spare}},
    };
}

}  // namespace

bool CSentValues::IsNews(int key, uint32_t value) {
    const auto [place, isFirst] = values_.try_emplace(key, value);
    return std::exchange(place->second, value) != value || isFirst;
}

// --- Processor card ---

void CQM424_ParameterHandler::SetUp(uint8_t registerConstant, bool isVariant) {
    registerConstant_ = registerConstant;
    isVariant_ = isVariant;
}

QueueItems CQM424_ParameterHandler::Propagate(const QM424Values& values) {
    QueueItems items;
    const auto bypass = static_cast<uint8_t>(
        PackFlags({values.masterBypass, values.encoderBypass, values.metadataBypass, values.motherboardBypass}));
    if (IsNews('b', bypass)) items.emplace_back(CQM424_Command{'b', {bypass}});

    const auto addChanged = [&](const std::vector<CFPGA_Command>& registers) {
        for (const CFPGA_Command& write : registers) {
            if (IsNews(write.address, write.value)) items.emplace_back(write);
        }
    };
    addChanged(MakeRegisters(values, registerConstant_, isVariant_));
    if (isVariant_) addChanged(MakeVariantRegisters(values));
    return items;
}

// --- Its encoders ---

QueueItems CQM432_ParameterHandler::Propagate(const QM432Values& values) {
    QueueItems items;
    const auto addIfChanged = [&](std::span<const Qm432Setting> group) {
        bool hasChanged = false;
        for (const auto& [category, parameter, value] : group) {
            hasChanged |= IsNews(category << 8 | parameter, static_cast<uint32_t>(value));
        }
        if (!hasChanged) return;
        for (const auto& [category, parameter, value] : group) {
            items.emplace_back(CQM432_SetParameter::Set(category, parameter, CQM432_SetParameter::kInt32Type, value));
        }
    };
    addIfChanged(kQm432Constants);
    for (int i = 0; const QM432Values::Encoder& encoder : values.encoders) {
        for (const Qm432Group& group : MakeEncoderSettings(encoder, i++)) addIfChanged(group);
    }
    return items;
}

// --- Management card ---

void CQM468_ParameterHandler::SetUp() {
    log_.SetLogMgr(GetLogMgr(), kCardLog);
}

QueueItems CQM468_ParameterHandler::Propagate(const QM468Values& v) {
    QueueItems items;
    const bool rateFlag = v.flipSampleRate != v.use44100;
    const CFPGA_Command clock{
        0x8001, Pack({{0, 2, v.clockMode}, {2, 1, rateFlag}, {7, 1, v.swap}, {8, 2, v.fieldA}, {12, 2, v.fieldB}})};
    if (IsNews(clock.address, clock.value)) {
        items.emplace_back(clock);
        const std::string text = FormatString("Param 8001 %x, ClockMode=%i Use44100=%i  FlipSR: %i   SrFlag: %i",
                                              clock.value, v.clockMode, v.use44100, v.flipSampleRate, rateFlag);
        DebugPrintf("CQM468_ParameterHandler::Propagate %s  Swap=%i\n", text.c_str(), v.swap);
        log_.Log(kLogDebug, "%s   Swap=%i", text.c_str(), v.swap);
    }
    const CFPGA_Command reset{0x8006, Pack({{8, 1, v.resetChip}})};
    if (IsNews(reset.address, reset.value)) {
        items.emplace_back(reset);
        log_.Log(kLogDebug, "Param 8006 %x, ResetChip: %i", reset.value, v.resetChip);
    }
    return items;
}

}  // namespace serialcommdev
