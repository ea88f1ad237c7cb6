#include "serialcommdev/blocks/QM424Pages.h"

#include <algorithm>
#include <span>
#include <string>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "serialcommdev/blocks/CardRows.h"
#include "serialcommdev/blocks/QM424IdlePages.h"

namespace serialcommdev {
namespace {

using Values = QM424Values;
using Encoder = QM432Values::Encoder;
template <auto Member>
constexpr NfFieldRef kEncoderField = NfField<&QM432Values::encoders, Member>;

// --- Settings ---

constexpr NfChoiceRow kBaudRates[] = {{"115.2 KBps", 115200},
                                      {"230.4 KBps", 230400},
                                      {"460.8 KBps", 460800},
                                      {"921.6 KBps", 921600},
                                      {"1843.2 KBps", 1843200}};
constexpr NfChoiceRow kEncoderCounts[] = {{"None", 0}, {"1", 1}, {"2", 2}};

constexpr NfRow kSettingRows[] = {
    ListRow("qm424_rate", "Rate", NfField<&QM424Settings::baud>, kBaudRates),
    ToggleRow("qm424_debug_logging", "Debug logging|Debug", NfField<&QM424Settings::logsQueries>),
    ToggleRow("qm424_sdi", "SDI", NfField<&QM424Settings::hasSdi>, NfFlag::BreakBefore),
    ToggleRow("qm424_embed", "SDI Embed", NfField<&QM424Settings::hasEmbed>),
    ToggleRow("qm424_simm_enable", "SIMM", NfField<&QM424Settings::hasSimm>),
    ListRow("qm432_encoders", "QM432 Encoders|Encoders", NfField<&QM424Settings::encoders>, kEncoderCounts,
            NfFlag::BreakBefore),
    ToggleRow("qm424_plus", "Plus", NfField<&QM424Settings::hasPlus>),
    ToggleRow("qm424_pulse", "Pulse", NfField<&QM424Settings::hasPulse>),
    ToggleRow("qm424_reverse_backlight", "Reverse Backlight Logic|Rev Light",
              NfField<&QM424Settings::reversesBacklight>, NfFlag::BreakBefore),
    ToggleRow("qm424_poll_qm440_buttons", "Poll QM440 buttons|Buttons", NfField<&QM424Settings::pollsButtons>),
    ToggleRow("qm424_poll_volume", "Poll Volume", NfField<&QM424Settings::pollsVolume>),
};

// --- Encoders ---

constexpr int kDigitalRatesKbps[] = {56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384, 448, 512, 576, 640};
constexpr int kPlusRatesKbps[] = {32,  40,  48,  56,   64,   72,   80,   88,   96,   104,  112,  120, 128,
                                  144, 160, 176, 192,  200,  208,  216,  224,  232,  240,  248,  256, 272,
                                  288, 304, 320, 336,  352,  368,  384,  400,  448,  512,  640,  704, 768,
                                  832, 896, 960, 1024, 1088, 1152, 1216, 1280, 1344, 1408, 1472, 1532};
constexpr int kPulseRatesKbps[] = {28,  30,  32,  36,  40,  44,  48,  52,  56,  60,  64,  72,
                                   80,  88,  96,  100, 112, 128, 144, 156, 160, 176, 192, 200,
                                   208, 216, 224, 232, 240, 248, 256, 272, 288, 304, 320};
constexpr int kLeastFiveOneKbps = 256;

constexpr NfChoiceRow kCodingModes[] = {{"1/0", 0}, {"2/0", 1}, {"3/0", 2}, {"2/1", 3},
                                        {"3/1", 4}, {"2/2", 5}, {"3/2", 6}, {"3/2L", QM432Values::kFiveOneMode}};
constexpr NfChoiceRow kCompressions[] = {{"None", 0},
                                         {"Film Standard|Film Std", 1},
                                         {"Film Light|Film Lt", 2},
                                         {"Music Standard|Music Std", 3},
                                         {"Music Light|Music Lt", 4},
                                         {"Speech", 5}};

constexpr char kFormatKey[] = "qm432.encoder_mode_{n}";
constexpr NfRow kProgrammeRows[] = {
    ListRow("qm432.acmod_{n}", "Coding Mode|Mode", kEncoderField<&Encoder::codingMode>, kCodingModes),
    {.key = "qm432.dialnorm_{n}",
     .title = "Dialnorm: -%.0f dB|DN: -%.0f",
     .min = 1,
     .max = 31,
     .field = kEncoderField<&Encoder::dialnorm>},
};
constexpr NfRow kCompressionRows[] = {
    ListRow("qm432.line_mode_{n}", "Line Mode|Line", kEncoderField<&Encoder::lineMode>, kCompressions,
            NfFlag::BreakBefore),
    ListRow("qm432.rf_mode_{n}", "RF Mode|RF", kEncoderField<&Encoder::rfMode>, kCompressions),
};
constexpr NfRow kEncodedOutputRows[] = {
    ToggleRow("qm424_params.encoder_bypass", "Encoder Bypass|Enc Bypass", NfField<&Values::encoderBypass>),
    ToggleRow("qm424_params.ac3_aes_non_audio", "AES Non-Audio Flag|Non-Audio", NfField<&Values::aesNonAudio>),
    ToggleRow("qm424_params.ac3_aes_validity", "AES Validity|Validity", NfField<&Values::aesValidity>),
};

void Add(Choices& choices, const std::string& titles, int value) {
    choices.emplace_back(MakeTitle(titles.c_str()), value);
}

// "SDI 1/2", "SDI 3/4" ... for the pairs from `first` to before `end`.
void AddPairs(Choices& choices, const std::string& name, int first, int end, int firstValue) {
    for (int pair = first; pair < end; ++pair) Add(choices, name + " " + PairName(pair), firstValue + pair - first);
}

Choices ListRates(std::span<const int> ratesKbps) {
    Choices choices;
    for (const int rate : ratesKbps) Add(choices, FormatString("%i Kbps", rate), static_cast<int>(choices.size()));
    return choices;
}

class CPageWriter {
public:
    CPageWriter(CNfBuilder& tree, CNfParameterCallback& owner, const QM424Capabilities& capabilities,
                const QM424Settings& settings, Values& registers, QM432Values& encoders)
        : tree_(tree),
          card_(capabilities),
          fitted_(settings),
          registers_(tree, &owner, registers),
          encoders_(tree, &owner, encoders) {}

    void Declare() {
        if (card_.hasPresetName) registers_.Declare(NfPresetName("Reference Settings"));
        if (card_.hasRegisters) {
            if (card_.hasHardwareIoPage) DeclareHardwareIo();
            if (fitted_.hasEmbed) DeclareEmbedding();
            if (card_.hasQm432 && fitted_.encoders > 0) DeclareEncoders();
            if (card_.isVariant) DeclareVariantPages(tree_, registers_, GetVideoName());
            if (card_.hasExternalMetadata) DeclareMetadata(registers_);
        }
        DeclareMisc();
        // Remote displays put their preset pages here, behind the others.
        if (card_.hasPresetName) registers_.Declare(NfLabel("page_placeholder_preset", "", NfFlag::WebHidden));
    }

private:
    static constexpr int kInputPairs = 5, kSdiPairs = 8, kHalfOfThem = 4;

    void DeclareHardwareIo() {
        registers_.Declare(NfGroup("hardware_io_setup", "Hardware I/O Setup|Hardware I/O|HW I/O"));
        if (card_.usesSubPages) BeginSubPage("hw_io_main", "Main");
        for (int pair = 0; pair < std::min(card_.inputPairs, kInputPairs); ++pair) {
            const std::string key = "qm424_params.input_source_" + PairName(pair, "_");
            const std::string title = "Input Source " + PairName(pair) + "|In " + PairName(pair);
            DeclareList(registers_,
                        {.key = key.c_str(), .title = title.c_str(), .field = NfField<&Values::inputSource>},
                        ListInputSources(pair), pair);
        }
        tree_.MarkNextColumn();
        DeclareList(registers_,
                    {.key = kClockSourceKey, .title = "Clock Source|Clock", .field = NfField<&Values::clockSource>},
                    ListClockSources());
        if (fitted_.hasSimm) {
            DeclareList(
                registers_,
                {.key = "qm424_params.simm_source", .title = "SIMM Source|SIMM", .field = NfField<&Values::simmSource>},
                ListSimmSources());
        }
        tree_.MarkNextColumn();
        const std::pair<bool, NfRow> bypasses[] = {
            {card_.hasMasterBypass,
             ToggleRow("qm424_params.master_bypass", "Master Bypass|Bypass", NfField<&Values::masterBypass>)},
            {card_.hasMetadataBypass,
             ToggleRow("qm424_params.md_bypass", "Metadata Bypass|MD Bypass", NfField<&Values::metadataBypass>)},
            {!card_.isVariant, ToggleRow("qm424_params.motherboard_bypass", "Motherboard Bypass|MB Bypass",
                                         NfField<&Values::motherboardBypass>)},
            {!card_.isVariant && card_.hasCardSrcBypass,
             ToggleRow("qm424_params.qm424_src_bypass", "SRC Bypass", NfField<&Values::cardSrcBypass>)},
        };
        for (const auto& [exists, row] : bypasses) {
            if (exists) registers_.Declare(row);
        }
    }

    Choices ListInputSources(int pair) const {
        constexpr int kFirstSdi = 1, kFirstSimm = 9, kSimmPairs = 4, kAnalog = 13;
        Choices choices;
        AddPairs(choices, "AES input", pair, pair + 1, 0);
        AddPairs(choices, "SDI", 0, kSdiPairs, kFirstSdi);
        if (fitted_.hasSimm) AddPairs(choices, "SIMM", 0, kSimmPairs, kFirstSimm);
        if (pair == std::min(card_.inputPairs, kInputPairs) - 1) Add(choices, "Analog Input|Analog", kAnalog);
        return choices;
    }

    Choices ListClockSources() const {
        Choices choices;
        Add(choices, "AES Reference In|AES Ref", 0);
        if (card_.isAsi || fitted_.hasSdi || fitted_.hasEmbed) Add(choices, GetVideoName(), kSdiClockSource);
        Add(choices, "Internal 48k|Internal", 2);
        Add(choices, "AES In 1", 3);
        return choices;
    }

    static Choices ListSimmSources() {
        Choices choices;
        AddPairs(choices, "AES input", 0, kInputPairs, 0);
        Add(choices, "AES ref input", 5);
        Add(choices, "AES encoder bypass", 6);
        Add(choices, "AES output 1/2", 7);
        AddPairs(choices, "SDI Input", 0, kSdiPairs, 8);
        return choices;
    }

    void DeclareEmbedding() {
        if (card_.usesSubPages && card_.hasHardwareIoPage) {
            BeginSubPage("sdi_embed", "SDI Embed");
        } else {
            registers_.Declare(NfGroup("sdi_embed", "SDI Embed"));
        }
        registers_.Declare(ToggleRow(kSdiEmbedKey, "SDI Embedding|Embed", NfField<&Values::sdiEmbed>));
        for (int pair = 0; pair < kSdiPairs; ++pair) {
            if (pair % kHalfOfThem == 0) tree_.MarkNextColumn();
            const std::string key = "qm424_params.output_source_sdi_" + PairName(pair, "_");
            const std::string title = "SDI Output " + PairName(pair) + "|Out " + PairName(pair);
            DeclareList(registers_,
                        {.key = key.c_str(), .title = title.c_str(), .field = NfField<&Values::outputSource>},
                        ListOutputSources(pair), pair);
        }
    }

    Choices ListOutputSources(int pair) const {
        Choices choices;
        if (card_.isVariant) {
            AddPairs(choices, "Processed", pair, pair + 1, pair);
            AddPairs(choices, "SDI", 0, kSdiPairs, 8);
            AddPairs(choices, "AES", 0, kSdiPairs, 24);
            Add(choices, "Mute", 16);
        } else {
            AddPairs(choices, "Processed", 0, kInputPairs, 0);
            Add(choices, "Encoder A", 5);
            Add(choices, "Encoder B", 6);
            AddPairs(choices, "SDI", 0, kSdiPairs, 7);
            Add(choices, "Mute", 15);
            AddPairs(choices, "Processed", kInputPairs, kSdiPairs, 16);
        }
        return choices;
    }

    void DeclareEncoders() {
        registers_.Declare(NfGroup("encoder_parameters", "Encoder Parameters|Encoders"));
        BeginSubPage("common", "Common");
        registers_.Declare(kEncodedOutputRows);
        for (int i = 0; i < std::min(fitted_.encoders, 2); ++i) {
            BeginSubPage(FormatString("encoder_%c", 'a' + i), FormatString("Encoder %c", 'A' + i));
            DeclareList(encoders_,
                        {.key = kFormatKey, .title = "Encoder Format|Format", .field = kEncoderField<&Encoder::format>},
                        ListFormats(), i);
            encoders_.DeclareItem(kProgrammeRows, i);
            DeclareRates(i);
            encoders_.DeclareItem(kCompressionRows, i);
        }
    }

    Choices ListFormats() const {
        Choices choices;
        Add(choices, "Dolby Digital|DD", QM432Values::kDigital);
        if (fitted_.hasPlus) Add(choices, "Dolby Digital Plus|DD+", QM432Values::kDigitalPlus);
        if (!fitted_.hasPulse) return choices;
        Add(choices, "Dolby Pulse V1|Pulse V1", QM432Values::kPulseV1);
        Add(choices, "Dolby Pulse V2|Pulse V2", QM432Values::kPulseV2);
        Add(choices, "Dolby Pulse AAC|AAC", QM432Values::kPulseAac);
        return choices;
    }

    void DeclareRates(int i) {
        CNfParameter* const codingMode =
            tree_.FindParameterInCurrentCore(FormatString("qm432.acmod_%i", i + 1).c_str());
        Choices digitalRates = ListRates(kDigitalRatesKbps);
        for (size_t rate = 0; kDigitalRatesKbps[rate] < kLeastFiveOneKbps; ++rate) {
            digitalRates[rate].grayList.AddCondition(NfGray::Equal, codingMode, QM432Values::kFiveOneMode);
        }
        const auto declare = [&](const char* key, const char* title, NfFieldRef field, NfGrayRow gray,
                                 const Choices& rates) {
            DeclareList(encoders_, {.key = key, .title = title, .field = field, .gray = {gray}}, rates, i);
        };
        tree_.MarkNextColumn();
        declare("qm432.dd_rate_{n}", "Dolby Digital Rate|DD", kEncoderField<&Encoder::digitalRate>,
                {NfGray::NotEqual, kFormatKey, QM432Values::kDigital}, digitalRates);
        declare("qm432.ddplus_rate_{n}", "Dolby Digital Plus Rate|DD+", kEncoderField<&Encoder::plusRate>,
                {NfGray::NotEqual, kFormatKey, QM432Values::kDigitalPlus}, ListRates(kPlusRatesKbps));
        declare("qm432.pulse_rate_{n}", "Dolby Pulse Rate|Pulse", kEncoderField<&Encoder::pulseRate>,
                {NfGray::Less, kFormatKey, QM432Values::kPulseV1}, ListRates(kPulseRatesKbps));
    }

    void DeclareMisc() {
        registers_.Declare(NfGroup("qmk_misc", "Miscellaneous|Misc"));
        NfRow queue = NfLabel(kQueueStatusKey, "Queued Commands: %i|Queued: %i|Q'd: %i");
        queue.type = nfint;
        registers_.Declare(queue);
        registers_.Declare(TextRow(kCardStatusKey, "%s", ""));
        if (card_.isVariant && card_.hasRegisters) DeclareVariantFan(registers_);
    }

    void BeginSubPage(const std::string& key, const std::string& title) {
        tree_.SetSectionTitle(MakeTitle(title.c_str()), key.c_str());
        tree_.MarkNextParameter();
    }

    std::string GetVideoName() const { return card_.isAsi ? "ASI" : "SDI"; }

    CNfBuilder& tree_;
    const QM424Capabilities& card_;
    const QM424Settings& fitted_;
    CNfTableDeclarer registers_, encoders_;
};

}  // namespace

void DeclareQM424Settings(CNfBuilder& config, QM424Settings& settings) {
    CNfTableDeclarer declarer(config, nullptr, settings);
    declarer.Declare(NfGroup("qm424", "QM424 Settings|QM424"));
    declarer.Declare(ToggleRow("qm424_enable", "Use QM424", NfField<&QM424Settings::isEnabled>));
    DeclareList(declarer, {.key = "qm424_port", .title = "Port", .field = NfField<&QM424Settings::port>}, ListPorts());
    declarer.Declare(kSettingRows);
}

void DeclareQM424Pages(CNfBuilder& tree, CNfParameterCallback& owner, const QM424Capabilities& capabilities,
                       const QM424Settings& settings, QM424Values& registers, QM432Values& encoders) {
    CPageWriter(tree, owner, capabilities, settings, registers, encoders).Declare();
}

}  // namespace serialcommdev
