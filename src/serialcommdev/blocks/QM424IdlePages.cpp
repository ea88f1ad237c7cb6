#include "serialcommdev/blocks/QM424IdlePages.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "serialcommdev/blocks/CardRows.h"
#include "serialcommdev/blocks/QM424Pages.h"

namespace serialcommdev {
namespace {

using Values = QM424Values;

constexpr NfChoiceRow kMetadataSources[] = {{"RS-485", 0}, {"SDI-VANC|VANC", 1}};
constexpr NfRow kMetadataRows[] = {
    NfGroup("external_metadata", "External Metadata|Metadata"),
    ListRow("qm424_params.metadata_source", "Metadata Source|Source", NfField<&Values::metadataSource>,
            kMetadataSources),
    ToggleRow("qm424_params.metadata_vanc_async", "VANC Asynchronous|VANC Async", NfField<&Values::vancAsync>),
    {.key = "qm424_params.metadata_vanc_did",
     .title = "VANC DID: %s",
     .max = 255,
     .field = NfField<&Values::vancDid>,
     .set = NfFlag::BreakBefore},
    {.key = "qm424_params.metadata_vanc_sdid",
     .title = "VANC SDID: %s",
     .max = 255,
     .field = NfField<&Values::vancSdid>},
    {.key = "qm424_params.metadata_vanc_extract_line",
     .title = "VANC Extract Line: %.0f|Line: %.0f",
     .max = 19,
     .field = NfField<&Values::vancLine>,
     .atValue = {"VANC Extract Line: Auto|Line: Auto", 0}},
    TextRow(kMetadataStateKey, "Metadata", "FAIL", NfFlag::BreakBefore),
    TextRow(kMetadataModeKey, "Coding Mode|Mode", "N/A"),
    TextRow(kMetadataDialnormKey, "Dialnorm", "N/A"),
};

constexpr int kConverters = 4, kProgrammes = 4;
constexpr NfRow kAsiRows[] = {
    ToggleRow("qm424_params.dvb_asi_pgm_ins_enable[{i}]", "Program {n} Audio Insertion|Pgm {n} Ins",
              NfField<&Values::asiInsertion>, NfFlag::BreakBefore),
    {.key = "qm424_params.dvb_asi_pgm_pid[{i}]",
     .title = "Program {n} PID: %.0f|PID {n}: %.0f",
     .max = 8191,
     .field = NfField<&Values::asiPid>},
};

void DeclareConverterBypasses(CNfBuilder& tree, CNfTableDeclarer registers, const std::string& inputs,
                              NfFieldRef field) {
    tree.MarkNextColumn();
    for (int pair = 0; pair < kConverters; ++pair) {
        const std::string key = "qm424_params.src_bypass_" + ToLowerString(inputs) + "_" + PairName(pair, "");
        const std::string name = inputs + " " + PairName(pair), title = "SRC Bypass " + name + "|" + name;
        const NfRow row = ToggleRow(key.c_str(), title.c_str(), field);
        registers.DeclareItem({&row, 1}, pair);
    }
}

}  // namespace

void DeclareMetadata(CNfTableDeclarer registers) {
    const auto showInHex = [](CNfParameter& parameter, const NfRow&, int) {
        if (parameter.key.ends_with("did")) parameter.translation = "string.format('%X', x)";
    };
    registers.BeforeAdd(showInHex).Declare(kMetadataRows);
}

void DeclareVariantPages(CNfBuilder& tree, CNfTableDeclarer registers, const std::string& videoName) {
    registers.Declare(NfGroup("src_bypass", "SRC Bypass"));
    DeclareConverterBypasses(tree, registers, "AES", NfField<&Values::aesSrcBypass>);
    DeclareConverterBypasses(tree, registers, "AUX", NfField<&Values::auxSrcBypass>);

    const std::string delay = videoName + " Video Delay: %.0f ms|Delay: %.0f ms";
    const std::string fine = videoName + " Video Delay Fine Tune: %.0f us|Fine: %.0f us";
    registers.Declare(NfGroup("video_delay", "Video Delay|Delay"));
    registers.Declare({.key = "qm424_params.sdi_video_delay_ms",
                       .title = delay.c_str(),
                       .max = 1000,
                       .field = NfField<&Values::videoDelayMs>});
    registers.Declare({.key = "qm424_params.sdi_video_delay_us",
                       .title = fine.c_str(),
                       .min = -500,
                       .max = 500,
                       .field = NfField<&Values::videoDelayUs>});

    registers.Declare(NfGroup("asi_audio", "ASI Audio"));
    for (int programme = 0; programme < kProgrammes; ++programme) registers.DeclareItem(kAsiRows, programme);
}

void DeclareVariantFan(CNfTableDeclarer registers) {
    registers.Declare({.key = "qm424_params.system_fan_speed",
                       .title = "System Fan Speed: %.0f|Fan: %.0f",
                       .min = 51,
                       .max = 255,
                       .field = NfField<&Values::fanSpeed>});
}

}  // namespace serialcommdev
