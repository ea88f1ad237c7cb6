#include <array>

#include "corvexlib/processor/parameters/CorePages.h"
#include "corvexlib/processor/parameters/CoreRows.h"
#include "newframeworklib/groups/NfCopyPaste.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using S = GlisseoSettings;
using Wb = WidebandCompSettings;
using namespace CoreCurve;

constexpr const char* kAttack = "Attack: %.0f";
constexpr const char* kRelease = "Release: %.0f";
constexpr const char* kTarget = "Target: %.02f dBFS|Target: %.02f|Tgt: %.01f";
constexpr const char* kFreeze = "Freeze Threshold: %.0f dBFS|Freeze Thresh: %.0f dBFS|Freeze: %.0f dBFS";

constexpr NfRow kAgcRows[] = {
    kMainSection,
    Slider("inagc_ratio[0]", "ix", kRatio, CoreSetting<&S::inagcRatio>, Ratio),
    Slider("inagc_range[0]", "iy", "Maximum Gain: %.02f dB|Max Gain: %.02f dB|Max: %.01f dB",
           CoreSetting<&S::inagcRange>, UpTo36Db),
    Slider("inagc_attack[0]", "ia", kAttack, CoreSetting<&S::inagcAttack>, 0, {}, {-10, 100}),
    Slider("inagc_release[0]", "ir", kRelease, CoreSetting<&S::inagcRelease>, 0, {}, {-10, 100}),
    Slider("inagc_threshold[0]", "iz", kTarget, CoreSetting<&S::inagcThreshold>, From18DbBelow, kRowStart),
    Slider("gating_threshold", "Gt", kGateThreshold, CoreSetting<&S::gatingThreshold>, 0, {}, kGateRange),
    Slider("freeze_threshold", "Ft", kFreeze, CoreSetting<&S::freezeThreshold>, 0, kRowEnd, kGateRange),
};

constexpr NfRow kSideChainDelay = Slider("sidechain_delay", "d", "Sidechain Delay: %.0f ms|SC Delay: %.0f ms",
                                         NfField<&Wb::sidechainDelay>, 0, {}, {0, 80});

constexpr NfRow kWidebandRows[] = {
    Slider("range", "y", "Max Gain: %.02f dB|Max: %.01f dB", NfField<&Wb::range>, UpTo24Db, kRowStart),
    Slider("maxgr", "v", "Max Gain Reduction: %.02f dB|Max G/R: %.02f dB|G/R: %.01f dB", NfField<&Wb::maxgr>, UpTo24Db),
    Slider("ratio", "x", kRatio, NfField<&Wb::ratio>, Ratio, kRowEnd),
    Slider("atk", "a", kAttack, NfField<&Wb::atk>),
    Slider("rel", "r", kRelease, NfField<&Wb::rel>),
    Slider("progressive", "p", "Progressive Rel: %.0f|Prog Rel: %.0f", NfField<&Wb::progressive>, 0, kRowEnd),
    Slider("threshold", "t", kTarget, NfField<&Wb::threshold>, From24DbBelow),
    Slider("gating_threshold", "g", kGateThreshold, NfField<&Wb::gatingThreshold>, 0, {}, kGateRange),
    Slider("freeze_threshold", "f", kFreeze, NfField<&Wb::freezeThreshold>, 0, kRowEnd, kGateRange),
};

// One section of a side chain's equaliser.
constexpr std::array<NfRow, 4> SideChainRows(NfFieldRef kind, NfFieldRef frequency, NfFieldRef width, NfFieldRef gain) {
    return {
        WithHelp("gl_sidechain", Choice("peq_mode[{i}]", "M{i}", "Type {n}", kind, kEqKinds)),
        WithHelp("gl_sidechain",
                 Slider("peq_freq[{i}]", "F{i}",
                        "Sidechain PEQ {n} Center Frequency: %.0f Hz|PEQ {n} Frequency: %.0f Hz|Freq {n}: %.0f Hz",
                        frequency, Hertz)),
        WithHelp("gl_sidechain",
                 Slider("peq_q[{i}]", "Q{i}",
                        "Sidechain PEQ {n} Bandwidth: %.01f oct|PEQ {n} Bandwidth: %.01f oct|BW {n}: %.01f oct", width,
                        Octaves, {}, {}, ForShelves("peq_mode[{i}]"))),
        WithHelp("gl_sidechain", Slider("peq_level[{i}]", "L{i}",
                                        "Sidechain PEQ {n} Gain: %+.02f dB|PEQ {n} Gain: %+.02f dB|Gain {n}: %+.01f",
                                        gain, PlusMinus12Db, kRowEnd, {-50, 150}, ForPassFilters("peq_mode[{i}]"))),
    };
}

constexpr std::array kAgcSideChainRows = SideChainRows(CoreSetting<&S::agcPeqMode>, CoreSetting<&S::agcPeqFreq>,
                                                       CoreSetting<&S::agcPeqQ>, CoreSetting<&S::agcPeqLevel>);
constexpr std::array kWidebandSideChainRows =
    SideChainRows(NfField<&Wb::peqMode>, NfField<&Wb::peqFreq>, NfField<&Wb::peqQ>, NfField<&Wb::peqLevel>);

std::vector<NfChoiceRow> GetPositions(const GlisseoNfInit& init, int stage) {
    std::vector<NfChoiceRow> positions = {{"Off", kWidebandOff}, {"Post Multiband|Post MB", kPostMultiband}};
    if (stage == 1 && init.wb2PreMultiband) positions.push_back({"Pre Multiband|Pre MB", kPreMultiband});
    if (init.wbBassOnlyItem) positions.push_back({"Bass Only|Bass", kBassOnly});
    if (init.wbBassWbItem) positions.push_back({"Bass WB", kBassWideband});
    return positions;
}

// "{n}" becomes the stage's number, or goes when it is the only stage.
std::string Titled(std::string titles, const GlisseoNfInit& init, int stage) {
    const std::string number = stage > 0 || init.wb2 ? std::to_string(stage + 1) : "";
    if (number.empty()) SearchReplace(titles, " {n}", "");
    SearchReplace(titles, "{n}", number);
    return titles;
}

}  // namespace

CGainRidingPages::CGainRidingPages(CCoreDeclarer& declarer, GlisseoSettings& settings)
    : declarer_(declarer),
      settings_(settings),
      agcClipboard_(*declarer.tree.CreateCopyPasteMgr(
          MakeTitle("AGC + WB1|AGC+WB1|A+WB"), declarer.init.voiceOver ? "glisseonf_vo_agc_wb1" : "glisseonf_agc_wb1")),
      sideChainClipboard_(*declarer.tree.CreateCopyPasteMgr(MakeTitle("Sidechain PEQ|SC PEQ|SC"), "glisseonf_sc_peq")) {
}

void CGainRidingPages::DeclareInputAgc() {
    declarer_.Page("gnf_inagc", "Input AGC|Input\nAGC|In AGC|In\nAGC|AGC");
    agcClipboard_.BeginGroup(1);
    declarer_.scope.clipboards = {&agcClipboard_};
    declarer_.Declare(kAgcRows);
    declarer_.DeclareCopyPaste(agcClipboard_);
    declarer_.scope.keyPrefix = "agc.";
    declarer_.scope.idPrefix = "i";
    DeclareSideChain(kAgcSideChainRows, true);
}

void CGainRidingPages::DeclareWideband(int stage) {
    const GlisseoNfInit& init = declarer_.init;
    const std::string number = std::to_string(stage + 1);
    declarer_.Page(("gnf_wb" + number).c_str(),
                   Titled("Wideband AGC {n}|Wideband\nAGC {n}|WB AGC {n}|WB{n}", init, stage).c_str());
    declarer_.Declare(kMainSection);
    CCoreDeclarer::Scope& scope = declarer_.scope;
    scope.stage = &settings_.wb[stage];
    scope.keyPrefix = "wb" + number + ".";
    scope.idPrefix = number;
    if (stage == 0) scope.clipboards = {&agcClipboard_};
    DeclareWidebandSwitch(stage);

    scope.gray = {WhileOff("enable")};
    const std::string bypassTitles = Titled("Bypass WB{n}|Bypass\nWB{n}|B/p WB{n}", init, stage);
    declarer_.Declare(Toggle("bypass", "b", bypassTitles.c_str(), NfField<&Wb::bypass>));
    if (stage > 0 || init.wb1SidechainDelay) declarer_.Declare(kSideChainDelay);
    declarer_.Declare(kWidebandRows);
    DeclareSideChain(kWidebandSideChainRows, false);
}

void CGainRidingPages::DeclareWidebandSwitch(int stage) {
    const GlisseoNfInit& init = declarer_.init;
    if (stage == 0) {
        const std::string titles =
            Titled("Wideband AGC {n} Enable|WB AGC {n} Enable|WB{n} Enable|WB{n} On", init, stage);
        declarer_.Declare(Toggle("enable", "e", titles.c_str(), NfField<&Wb::enable>));
    } else {
        declarer_.Declare(Choice("enable", "e", Titled("WB AGC {n}|WB {n}|WB{n}", init, stage).c_str(),
                                 NfField<&Wb::enable>, GetPositions(init, stage),
                                 NfFlag::Display13 | NfFlag::Display28));
    }
}

void CGainRidingPages::DeclareSideChain(std::span<const NfRow> rows, bool isFirst) {
    declarer_.Section("sidechain_peq",
                      "Sidechain Parametric EQ|Sidechain\nParametric EQ|Sidechain PEQ|Sidechain\nPEQ|Sidechain "
                      "EQ|Sidechain|Side\nchain|SC PEQ|SC\nPEQ|SC");
    declarer_.tree.MarkNextParameter();
    declarer_.scope.advanced = true;
    sideChainClipboard_.BeginGroup(isFirst);
    declarer_.scope.clipboards.push_back(&sideChainClipboard_);
    for (int section = 0; section < kSideChainEqSections; ++section)
        for (const NfRow& row : rows) declarer_.DeclareItem(row, section);
    declarer_.DeclareCopyPaste(sideChainClipboard_);
}
