#include <gtest/gtest.h>

#include "newframeworklib/groups/NfAdjLevels.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfCopyBound.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

// A processing core as its block would declare it: some 140 parameters from five tables.

namespace {

constexpr int kMaxBands = 7, kFilters = 3, kStages = 3;

struct PeqSettings {
    std::array<int16_t, kFilters> mode{4, 4, 4}, freq{}, q{}, level{50, 50, 50};
};
struct StageSettings {
    bool enable = true;
    int16_t range = 30, ratio = 75, attack = 40, release = 60, target = 50, freeze = -60;
    PeqSettings sidechain;
};
struct CoreSettings {
    char presetName[64] = "";
    int16_t bands = 5, expanderRange = 10;
    std::array<int16_t, kMaxBands> expanderThreshold{-50, -50, -50, -50, -50, -50, -50}, expanderAttack{},
        expanderRelease{};
    std::array<int16_t, kMaxBands> agcTarget{}, agcAttack{}, agcRelease{}, limiterThreshold{}, limiterAttack{}, mix{};
    std::array<int16_t, kMaxBands> compRatio{}, compTarget{};
    float finalDriveDb = -2;
    PeqSettings peq;
    std::array<StageSettings, kStages> stages;
};

constexpr NfChoiceRow kFilterTypes[] = {
    {"Parametric EQ|PEQ", 4},  {"Low Pass Filter|LPF", 0}, {"High Pass Filter|HPF", 1}, {"Band Pass Filter|BPF", 2},
    {"Notch Filter|Notch", 3}, {"Low Shelf|LSH", 5},       {"High Shelf|HSH", 6},
};

constexpr NfRow kPresetRows[] = {
    {.key = "presetname",
     .title = "Current Preset|Current|Cur",
     .control = nftext,
     .field = NfField<&CoreSettings::presetName>,
     .set = NfFlag::xPreset,
     .clear = NfFlag::Visible},
    NfGroup("gnf_mbsetup", "Multiband Setup|MB Setup|MbS"),
    {.key = "num_bands",
     .shortId = "B",
     .title = "Bands: %.0f",
     .min = 2,
     .max = kMaxBands,
     .field = NfField<&CoreSettings::bands>},
    {.key = "final_drive",
     .shortId = "fd",
     .title = "Final Drive: %+.1f dB|Drive: %+.1f dB",
     .min = -120,
     .max = 120,
     .scale = 10,
     .field = NfField<&CoreSettings::finalDriveDb>},
};

constexpr NfRow kExpanderRows[] = {
    NfGroup("gnf_exp", "Downward Expanders|Expanders|DExp"),
    NfSection("gnf_exp_levels", "Exp Levels"),
    {.key = "ng_range",
     .shortId = "ny",
     .title = "Maximum Gain Reduction: %.0f dB|Max G/R: %.0f dB",
     .curve = 5,
     .field = NfField<&CoreSettings::expanderRange>,
     .set = NfFlag::BreakAfter,
     .helpId = "gl_dwnexp"},
};

constexpr NfRow kBandRows[] = {
    {.key = "ng_threshold[{i}]",
     .shortId = "nt{i}",
     .title = "B{n} Threshold: %.0f dBFS",
     .min = -90,
     .max = 0,
     .field = NfField<&CoreSettings::expanderThreshold>,
     .repeat = true,
     .gray = {{NfGray::Equal, "ng_range", 0}}},
    NfSection("gnf_exp_spd", "Exp Speed"),
    {.key = "ng_atk[{i}]",
     .shortId = "na{i}",
     .title = "B{n} Attack: %.0f",
     .field = NfField<&CoreSettings::expanderAttack>,
     .repeat = true},
    {.key = "ng_rel[{i}]",
     .shortId = "nr{i}",
     .title = "B{n} Release: %.0f",
     .field = NfField<&CoreSettings::expanderRelease>,
     .repeat = true},
    NfGroup("gnf_mbagc", "Multiband AGC|MB AGC|MBA"),
    {.key = "mbagc_threshold[{i}]",
     .shortId = "mt{i}",
     .title = "B{n} Target: %.02f dBFS",
     .curve = 14,
     .field = NfField<&CoreSettings::agcTarget>,
     .repeat = true},
    {.key = "mbagc_atk[{i}]",
     .shortId = "ma{i}",
     .title = "B{n} Attack: %.0f",
     .field = NfField<&CoreSettings::agcAttack>,
     .repeat = true},
    {.key = "mbagc_rel[{i}]",
     .shortId = "mr{i}",
     .title = "B{n} Release: %.0f",
     .field = NfField<&CoreSettings::agcRelease>,
     .repeat = true},
    NfGroup("gnf_mbcomp", "Multiband Compression|MB Comp|MBC"),
    {.key = "mbcomp_ratio[{i}]",
     .shortId = "cx{i}",
     .title = "B{n} Ratio: %s",
     .curve = 900001,
     .field = NfField<&CoreSettings::compRatio>,
     .repeat = true},
    {.key = "mbcomp_threshold[{i}]",
     .shortId = "ct{i}",
     .title = "B{n} Target: %.02f dBFS",
     .curve = 14,
     .field = NfField<&CoreSettings::compTarget>,
     .repeat = true},
    NfGroup("gnf_mblim", "Multiband Limiter|MB Lim|MBL"),
    {.key = "mblim_threshold[{i}]",
     .shortId = "lt{i}",
     .title = "B{n} Threshold: %.02f dBFS",
     .curve = 14,
     .field = NfField<&CoreSettings::limiterThreshold>,
     .repeat = true},
    {.key = "mblim_atk[{i}]",
     .shortId = "la{i}",
     .title = "B{n} Attack: %.0f",
     .field = NfField<&CoreSettings::limiterAttack>,
     .repeat = true},
    NfGroup("gnf_mix", "Band Mix|Mix"),
    {.key = "outmix[{i}]",
     .shortId = "ox{i}",
     .title = "B{n} Mix: %+.02f dB",
     .curve = 37,
     .field = NfField<&CoreSettings::mix>,
     .repeat = true},
};

constexpr NfRow kPeqRows[] = {
    NfGroup("gnf_peq", "Parametric Equalizer|Parametric EQ|PEQ"),
    {.key = "peq_mode[{i}]",
     .shortId = "pM{i}",
     .title = "Type {n}",
     .control = nfmultistring,
     .field = NfField<&CoreSettings::peq, &PeqSettings::mode>,
     .repeat = true,
     .choices = kFilterTypes,
     .set = NfFlag::GroupBreak | NfFlag::Display13},
    {.key = "peq_freq[{i}]",
     .shortId = "pF{i}",
     .title = "PEQ {n} Center Frequency: %.0f Hz|F{n}: %.0f",
     .curve = 45,
     .field = NfField<&CoreSettings::peq, &PeqSettings::freq>,
     .repeat = true},
    {.key = "peq_q[{i}]",
     .shortId = "pQ{i}",
     .title = "PEQ {n} Bandwidth: %.01f oct",
     .curve = 42,
     .field = NfField<&CoreSettings::peq, &PeqSettings::q>,
     .repeat = true,
     .gray = {{NfGray::AtLeast, "peq_mode[{i}]", 5}}},
    {.key = "peq_level[{i}]",
     .shortId = "pL{i}",
     .title = "PEQ {n} Gain: %+.02f dB",
     .min = -50,
     .max = 150,
     .curve = 1,
     .field = NfField<&CoreSettings::peq, &PeqSettings::level>,
     .repeat = true,
     .gray = {{NfGray::Less, "peq_mode[{i}]", 4}}},
};

// Declared once for each stage, whose number the caller puts in front.
constexpr NfRow kStageRows[] = {
    {.key = "enable", .shortId = "e", .title = "Enable", .control = nftoggle, .field = NfField<&StageSettings::enable>},
    {.key = "range",
     .shortId = "y",
     .title = "Maximum Gain: %.02f dB",
     .curve = 6,
     .field = NfField<&StageSettings::range>},
    {.key = "ratio", .shortId = "x", .title = "Ratio: %s", .curve = 900001, .field = NfField<&StageSettings::ratio>},
    {.key = "atk", .shortId = "a", .title = "Attack: %.0f", .min = -10, .field = NfField<&StageSettings::attack>},
    {.key = "rel", .shortId = "r", .title = "Release: %.0f", .min = -10, .field = NfField<&StageSettings::release>},
    {.key = "threshold",
     .shortId = "z",
     .title = "Target: %.02f dBFS",
     .curve = 14,
     .field = NfField<&StageSettings::target>},
    {.key = "freeze",
     .shortId = "f",
     .title = "Freeze Threshold: %.0f dBFS",
     .min = -90,
     .max = 0,
     .field = NfField<&StageSettings::freeze>},
    {.key = "peq_mode[{i}]",
     .shortId = "M{i}",
     .title = "Type {n}",
     .control = nfmultistring,
     .field = NfField<&StageSettings::sidechain, &PeqSettings::mode>,
     .repeat = true,
     .choices = kFilterTypes},
    {.key = "peq_freq[{i}]",
     .shortId = "F{i}",
     .title = "Sidechain PEQ {n} Center Frequency: %.0f Hz",
     .curve = 45,
     .field = NfField<&StageSettings::sidechain, &PeqSettings::freq>,
     .repeat = true},
    {.key = "peq_level[{i}]",
     .shortId = "L{i}",
     .title = "Sidechain PEQ {n} Gain: %+.02f dB",
     .min = -50,
     .max = 150,
     .curve = 1,
     .field = NfField<&StageSettings::sidechain, &PeqSettings::level>,
     .repeat = true},
};

// A table that asks for more than its record has is a fault to be seen in the log, not in the memory behind the record.
TEST(ParameterTable, KeepsWithinTheRecord) {
    CoreSettings settings;
    CNfBuilder builder;
    builder.usesVisualisation = false;
    constexpr NfRow rows[] = {
        {.key = "outmix[{i}]", .field = NfField<&CoreSettings::mix>, .repeat = true},
        {.key = "range[{i}]", .field = NfField<&CoreSettings::expanderRange>, .repeat = true},
    };
    CNfTableDeclarer(builder, nullptr, settings).Repeat(kMaxBands + 100).Declare(rows);
    const auto isBound = [&](const std::string& key) { return builder.FindParameterByName(key.c_str())->IsBound(); };
    EXPECT_TRUE(isBound("outmix[" + std::to_string(kMaxBands - 1) + "]"));
    EXPECT_FALSE(isBound("outmix[" + std::to_string(kMaxBands) + "]"));
    EXPECT_FALSE(isBound("range[0]"));  // one variable cannot be that of all
}

TEST(ParameterTable, DeclaresAWholeCore) {
    CoreSettings settings;
    CNfParameterList adjustable;
    CNfBuilder builder;
    builder.usesVisualisation = false;
    const auto collect = [&](CNfParameter& parameter, const NfRow&, int) {
        if (!parameter.shortId.empty()) adjustable.Add(&parameter);
    };
    CNfTableDeclarer core(builder, nullptr, settings);
    core.BeforeAdd(collect);
    core.Declare(kPresetRows);
    core.Declare(kExpanderRows);
    core.BeforeAdd([&](CNfParameter& parameter, const NfRow& row, int band) {
        collect(parameter, row, band);
        if (band >= 2)
            parameter.AddAutoGrayCondition(NfGray::Less, builder.FindParameterInCurrentCore("num_bands"), band + 1);
    });
    core.Repeat(kMaxBands).Declare(kBandRows);
    core.BeforeAdd(collect).Repeat(kFilters).Declare(kPeqRows);
    for (int i = 0; i < kStages; ++i) {
        const std::string number = std::to_string(i + 1);
        builder.SetGroupTitle(MakeTitle(("Wideband AGC " + number + "|WB" + number).c_str()),
                              ("gnf_wb" + number).c_str());
        CNfTableDeclarer(builder, nullptr, settings.stages[static_cast<size_t>(i)])
            .BeforeAdd([&](CNfParameter& parameter, const NfRow& row, int k) {
                parameter.key = "wb" + number + "." + parameter.key;
                parameter.shortId = number + parameter.shortId;
                collect(parameter, row, k);
            })
            .Repeat(kFilters)
            .Declare(kStageRows);
    }
    builder.Finalize();
    EXPECT_EQ(builder.GetParameterCount(), 4 + 11 * kMaxBands + 4 * kFilters + kStages * (7 + 3 * kFilters));

    CNfParameter* const threshold = builder.FindParameterByName("ng_threshold[6]");
    ASSERT_NE(threshold, nullptr);
    CStringAbbr title;
    threshold->GetTitleWithValue(title);
    EXPECT_EQ(title.Get(0), "B7 Threshold: -50 dBFS");
    EXPECT_TRUE(threshold->IsGrayed());
    builder.FindParameterByName("num_bands")->SetValue(nullptr, 7);
    EXPECT_FALSE(threshold->IsGrayed());
    EXPECT_EQ(threshold->groupTitle.first.Identifier, "gnf_exp");
    threshold->SetValue(nullptr, -20);
    EXPECT_EQ(settings.expanderThreshold[6], -20);

    builder.FindParameterByName("wb2.peq_freq[1]")->SetValue(nullptr, 33);
    EXPECT_EQ(settings.stages[1].sidechain.freq[1], 33);
    EXPECT_EQ(NfCopyBound(settings.stages[1]).sidechain.freq[1], 33);
    builder.FindParameterByName("final_drive")->SetValueText(nullptr, "3.5");
    EXPECT_EQ(settings.finalDriveDb, 3.5F);
    builder.FindParameterByName("presetname")->SetValueText(nullptr, "Rock");
    EXPECT_STREQ(settings.presetName, "Rock");
    EXPECT_EQ(CNfAdjLevels::Decode(CNfAdjLevels::Encode(CNfAdjLevels::ListToText(adjustable))),
              CNfAdjLevels::ListToText(adjustable));
}

}  // namespace
