#include "corvexlib/rds/RdsParameterSet.h"

#include <limits>

#include "corvexlib/rds/RdsGuiHelpers.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/text/RdsCharset.h"
#include "stereogen/rds/text/RdsPtyNames.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

// A parameter, and what it does to the RDS unit when it has changed. Those without an effect here are applied by
// CCorvex_Trevo_RDS, for they go together with others or have more to do.
struct RdsRow {
    constexpr RdsRow(const NfRow& parameter, RdsEffect does = nullptr) : row(parameter), effect(does) {}

    NfRow row;
    RdsEffect effect;
};

namespace {

constexpr int kAnyNumber = std::numeric_limits<int>::max();
constexpr int kListLength = 1024, kAfNetworkLength = 1440;

template <CNfShared<bool> RdsValues::*kFlag>
void SetFlag(RdsGenerator& rds, const CNfParameter& parameter) {
    StGen_SetRdsFlag(rds, kFlag, parameter.GetValue() != 0, RdsCaller::Operator);
}

// Variants of group 1A.
constexpr int kCountryCode = 0, kLanguage = 3, kEmergencyWarning = 7;
template <int kVariant>
void SetSlowLabeling(RdsGenerator& rds, const CNfParameter& parameter) {
    StGen_SetSlowLabeling(rds, kVariant, RdsCodeOrNone(parameter.GetValueText()));
}

std::string RdsTextOf(const CNfParameter& parameter) {
    return TextToRds(parameter.GetValueText());
}

// Rows of this set. Unless said otherwise a parameter is no part of presets, and grey while the own encoder is off.

constexpr NfGrayRow kNotInternal{NfGray::NotEqual, "rds_enable", 1};
constexpr NfGrayRow kRdsOff{NfGray::Equal, "rds_enable", 0};

constexpr NfRow Toggle(int id, const char* key, const char* title, int value = 0) {
    return {.key = key,
            .title = title,
            .control = nftoggle,
            .value = value,
            .set = NfFlag::xPreset,
            .gray = {kNotInternal},
            .id = id};
}
constexpr NfRow List(int id, const char* key, const char* title, std::span<const NfChoiceRow> choices, int value = 0,
                     int max = 100) {
    return {.key = key,
            .title = title,
            .control = nfmultistring,
            .max = max,
            .value = value,
            .choices = choices,
            .set = NfFlag::xPreset,
            .gray = {kNotInternal},
            .id = id};
}
constexpr NfRow Entry(int id, const char* key, const char* title, int maxText = 256, const char* text = "") {
    return {.key = key,
            .title = title,
            .control = nfedit,
            .type = nfstring,
            .text = text,
            .set = NfFlag::xPreset,
            .gray = {kNotInternal},
            .id = id,
            .maxText = maxText};
}
// A number or list of codes.
constexpr NfRow Code(int id, const char* key, const char* title, int maxText = 256, const char* text = "") {
    NfRow row = Entry(id, key, title, maxText, text);
    row.editStyle = kNfEditNumber;
    return row;
}
constexpr NfRow Checked(NfRow row, bool (*isValidText)(std::string_view)) {
    row.isValidText = isValidText;
    return row;
}
constexpr NfRow HexCode(int id, const char* key, const char* title, int maxText = 256, const char* text = "") {
    return Checked(Code(id, key, title, maxText, text), IsHexWordText);
}
constexpr NfRow Script(int id, const char* key, const char* title) {
    NfRow row = Entry(id, key, title);
    row.editStyle = kNfEditCapitals;
    return row;
}
constexpr NfRow Readout(const char* key, const char* title = "", int type = nfstring) {
    NfRow row = NfLabel(key, title);
    row.type = type;
    return row;
}
// SNMP managers get it too, among the alarms.
constexpr NfRow PublishedReadout(const char* key, const char* title, int max = 1, int type = nfint) {
    NfRow row = NfLabel(key, title);
    row.control = nfalarm;
    row.type = type;
    row.min = 0;
    row.max = max;
    row.clear = NfFlag::Visible;
    return row;
}

constexpr NfRow Gray(NfRow row, NfGrayRow first = {}, NfGrayRow second = {}) {
    row.gray = {first, second};
    return row;
}
constexpr NfRow Always(NfRow row) {
    return Gray(row);
}
// RDS has no presets today. These rows would go into them.
constexpr NfRow InPresets(NfRow row) {
    row.clear = NfFlag::xPreset;
    return row;
}
constexpr NfRow NewGroup(NfRow row) {
    row.set = row.set | NfFlag::GroupBreak;
    return row;
}
constexpr NfRow NewColumn(NfRow row) {
    row.set = row.set | NfFlag::BreakBefore;
    return row;
}

// Main page.

constexpr NfChoiceRow kModes[] = {{"Off", 0}, {"Internal|Int", 1}};
constexpr NfChoiceRow kExternalModes[] = {{"Off", 0},
                                          {"Internal|Int", 1},
                                          {"External Input 1|External In 1|Ext In 1|Ext1", 2},
                                          {"External Input 2|External In 2|Ext In 2|Ext2", 3}};
constexpr NfRow kLevel{.key = "rds_level",
                       .title = "Injection Level: %.01f %%|Inj: %.01f %%",
                       .type = nffloat,
                       .max = 150,
                       .scale = 10,
                       .value = 40,
                       .set = NfFlag::xPreset,
                       .gray = {kRdsOff},
                       .id = kRdsLevel};
constexpr NfRow kMonoLevel{.key = "rds_level_mono",
                           .title = "Injection Level (Mono): %.01f %%|Inj Level (Mono): %.01f %%|Mono: %.01f %%",
                           .type = nffloat,
                           .min = -1,
                           .max = 150,
                           .scale = 10,
                           .value = -1,
                           .set = NfFlag::xPreset,
                           .gray = {kRdsOff},
                           .id = kRdsLevelMono,
                           .atValue = {"Injection Level (Mono): Same|Inj Level (Mono): Same|Mono: Same", -1}};

// Only old settings files bring it.
constexpr NfRow HiddenPi() {
    NfRow row = Always(Code(-1, "rds_pi", "PI Decimal - OBSOLETE"));
    row.set = row.set | NfFlag::ReadOnly;
    row.clear = NfFlag::Visible;
    return row;
}
// A station always has one: an empty text would go on air as 0000.
bool IsPiText(std::string_view text) {
    return IsHexWordText(text) && !TrimmedCopy(text).empty();
}
constexpr RdsRow kPiRows[] = {
    HiddenPi(),
    {Checked(Code(kRdsPi, "rds_pi_hex", "PI Code (hex)|PI (hex)", 256, "3712"), IsPiText),
     [](RdsGenerator& rds, const CNfParameter& pi) { StGen_SetPi(rds, RdsCodeOf(pi.GetValueText())); }}};
constexpr NfRow kExternalStatus = Readout("rds_ext_status", "Status", nfnodata);  // its title says all
constexpr NfRow kVersion =
    Readout("rds_library_version", "RDS Library Version|RDS Lib Version|RDS Lib Ver|Lib Ver|Ver");
constexpr NfRow kOnAirRows[] = {
    Gray(Readout("rds_cur_ps", "Current PS|Cur PS|PS"), kRdsOff),
    Gray(Readout("rds_cur_rt", "Current RT|Cur RT|RT"), kRdsOff),
    Gray(Readout("rds_cur_ct", "Current Time|Cur Time|Time"), kRdsOff),
};
constexpr NfRow kHint = Readout("rds_hint", "", nfnodata);

// Station automation.

constexpr NfChoiceRow kTransports[] = {{"Off", 0}, {"TCP", 1}, {"UDP", 2}, {"TCP (ASCII)", 257}, {"UDP (ASCII)", 258}};
constexpr NfGrayRow kServerOff{NfGray::Equal, "uecp_on_{i}", 0};
constexpr NfRow kUecpServerRows[] = {
    InPresets(List(kUecpOn, "uecp_on_{i}", "UECP", kTransports, 0, 10000)),
    Gray(Checked(Code(kUecpPort, "uecp_port_dec_{i}", "Network Port|Port"), IsPortText), kServerOff, kNotInternal),
    Gray(Readout("uecp_status_{i}", "", nfnodata), kServerOff, kNotInternal),
};
constexpr NfRow kUecpRows[] = {
    InPresets(Toggle(-1, "uecp_internal",
                     "Use internal settings on connection drop|Internal settings on conn drop|Internal on conn drop|"
                     "Internal on drop|Int on drop")),
    InPresets(Toggle(kUecpSlowLabeling, "uecp_allow_slow_labeling",
                     "Allow UECP Slow Labeling Group Access|UECP Slow Labeling Group Access|"
                     "UECP Slow Labeling Access|UECP Slow Labeling|Slow Labeling|Slow Lab",
                     1)),
    NewColumn(Code(kUecpAddressing, "uecp_sites", "Site Addresses (hex)|Sites (hex)")),
    Code(kUecpAddressing, "uecp_encoders", "Encoder addresses (hex)|Enc Addresses (hex)|Encs (hex)"),
    Code(kUecpAddressing, "uecp_dsn", "DSN (hex)", 256, "0"),
    Code(kUecpAddressing, "uecp_psn", "PSN (hex)", 256, "0"),
};

// Station ID.

constexpr NfChoiceRow kMessageTimeouts[] = {
    {"None", 0},
    {"30 seconds|30 secs", 30},
    {"1 minute|1 min", 60},
    {"2 minutes|2 mins", 120},
    {"3 minutes|3 mins", 180},
    {"5 minutes|5 mins", 300},
    {"10 minutes|10 mins", 600},
    {"20 minutes|20 mins", 1200},
    {"30 minutes|30 mins", 1800},
};
constexpr NfGrayRow kNoMessageAge{NfGray::NotEqual, "rds_msg_age", 0};
constexpr RdsRow kPsRows[] = {Readout("rds_cur_ps_only", "Current PS|Cur PS|PS"),
                              {Script(kRdsPs, "rds_ps", "PS"), [](RdsGenerator& rds, const CNfParameter& ps) {
                                   StGen_SetPsText(rds, RdsTextOf(ps), true);
                               }}};
constexpr RdsRow kRtRows[] = {NewColumn(Readout("rds_cur_rt_only", "Current RT|Cur RT|RT")),
                              {Script(kRdsRt, "rds_rt", "RT"), [](RdsGenerator& rds, const CNfParameter& rt) {
                                   StGen_SetRtText(rds, RdsTextOf(rt), true);
                               }}};
constexpr NfRow kMessageRows[] = {
    NewColumn(Readout("rds_msg_age", "", nfint)),
    InPresets(
        Gray(List(-1, "rds_msg_timeout", "PS/RT Time-out|Time-out", kMessageTimeouts, 0, kAnyNumber), kNoMessageAge)),
    InPresets(Gray(Entry(-1, "rds_default_ps", "Default PS"), kNoMessageAge)),
    InPresets(Gray(Entry(-1, "rds_default_rt", "Default RT"), kNoMessageAge)),
};

// Programme type and flags.

constexpr NfChoiceRow kStandards[] = {{"RDS (Europe)|RDS (EU)|RDS", 0}, {"RBDS (USA)|RBDS (US)|RBDS", 1}};
constexpr RdsRow kPtyRows[] = {
    InPresets(Always(List(kRdsRbdsMode, "rds_rbds_mode", "RDS/RBDS Mode|RDS/RBDS", kStandards))),
    {Toggle(kRdsPtyDynamic, "rds_pty_dynamic", "Dynamic PTY|Dyn PTY"), SetFlag<&RdsValues::dynamicPty>},
    {List(kRdsPtyCode, "rds_pty_code", "Program Type Code|PTY Code", {}, 0, kAnyNumber),
     [](RdsGenerator& rds, const CNfParameter& pty) { StGen_SetPty(rds, pty.GetValue()); }},
    {Toggle(kRdsPtynEnabled, "rds_ptyn_enabled", "Enable PTYN"), SetFlag<&RdsValues::ptynEnabled>},
    {Entry(kRdsPtyn, "rds_ptyn", "PTYN", 8),
     [](RdsGenerator& rds, const CNfParameter& name) { StGen_SetPtyn(rds, RdsTextOf(name).substr(0, 8)); }},
};

constexpr NfChoiceRow kTaTimeouts[] = {{"None", 0},
                                       {"30 seconds|30 secs|30s", 30},
                                       {"1 minute|1 min|1m", 60},
                                       {"3 minutes|3 min|3m", 180},
                                       {"5 minutes|5 min|5m", 300}};
constexpr NfGrayRow kNoTrafficProgramme{NfGray::Equal, "rds_tp_enable", 0};

// For announcements: nobody may be there to end one that was on air before a restart.
constexpr NfRow OffAfterRestart(NfRow row) {
    row.set = row.set | NfFlag::NoSave | NfFlag::NoLoad;
    return row;
}
constexpr RdsRow kFlagRows[] = {
    {Toggle(kRdsRtEnable, "rds_rt_enable", "RadioText|RT", 1), SetFlag<&RdsValues::rtEnabled>},
    {Toggle(kRdsClockEnable, "rds_clock_enable", "Time Code|Time"),
     [](RdsGenerator& rds, const CNfParameter& clock) { StGen_SetClockTimeEnabled(rds, clock.GetValue() != 0); }},
    {Toggle(kRdsCompressed, "rds_compressed", "Compressed|Comp", 1), SetFlag<&RdsValues::compressed>},
    Toggle(kRdsStereo, "rds_stereo", "Stereo|ST", 1),
    Toggle(kRdsTpEnable, "rds_tp_enable", "Traffic Program|TP"),
    OffAfterRestart(Gray(
        Toggle(kRdsTa, "rds_ta", "Traffic Announcement|Traffic\nAnnouncement|Traffic Announce|Traffic\nAnnounce|TA"),
        kNotInternal, kNoTrafficProgramme)),
    PublishedReadout("rds_ta_status", "RDS Traffic Announcement|RDS TA"),
    Gray(List(kRdsTaTimeout, "rds_ta_timeout", "TA Time-out|TA T/o", kTaTimeouts, 300, 300), kNotInternal,
         kNoTrafficProgramme),
    {Toggle(kRdsMusic, "rds_music", "Music", 1), SetFlag<&RdsValues::music>},  // "Auto" is music too
    {Toggle(kRdsArtificialHead, "rds_artificial_head", "Artificial Head|Art. Head|A. Head|AH"),
     SetFlag<&RdsValues::artificialHead>},
};
constexpr NfChoiceRow kAutomaticFlag[] = {{"No", 0}, {"Yes", 1}, {"Auto", 2}};

// Slow labelling and group sequences.

constexpr RdsRow kAdvancedRows[] = {
    NfSection("slow_labeling", "Slow Labeling|Slow Lab"),
    {NewGroup(HexCode(kRdsEcc, "rds_ecc_value", "ECC (hex)", 2)), SetSlowLabeling<kCountryCode>},
    {HexCode(kRdsEws, "rds_ews_value", "EWS (hex)", 2), SetSlowLabeling<kEmergencyWarning>},
    {HexCode(kRdsLanguage, "rds_language_code", "Language code (hex)|Language (hex)|Lang (hex)", 2),
     SetSlowLabeling<kLanguage>},
    NfSection("group_sequence", "Group Sequence|Group Seq|Grp Seq"),
    NewGroup(InPresets(Always(
        Code(kRdsGroupSeq, "rds_group_seq", "Group Sequence (hex)|Group Seq (hex)|Grp Seq (hex)", kListLength)))),
    InPresets(
        Always(Code(kRdsExtGroupSeq, "rds_ext_group_seq",
                    "Ext Group Sequence (hex)|Ext Group Seq (hex)|Ext Grp Seq (hex)|Ext Seq (hex)", kListLength))),
};

// Other networks.

constexpr RdsRow kEonRows[] = {
    NfSection("eon_main", "Main"),
    {Toggle(kRdsEonEnable, "rds_eon_enable", "Enable EON"),
     [](RdsGenerator& rds, const CNfParameter& eon) { StGen_SetEonEnabled(rds, eon.GetValue() != 0); }},
    {Toggle(kRdsEonFilterPsn, "rds_eon_filter_psn", "UECP PSN Matching|PSN Match"),
     [](RdsGenerator& rds, const CNfParameter& match) { StGen_SetEonFilterPsn(rds, match.GetValue() != 0); }},
};
constexpr NfRow kEonSlotRows[] = {
    NewGroup(Toggle(kRdsEonSlot, "rds_eon_{n}_enable", "EON {letter} Enable|EON {letter}")),
    HexCode(kRdsEonSlot, "rds_eon_{n}_psn", "PSN (hex)", 3),
    HexCode(kRdsEonSlot, "rds_eon_{n}_pi", "PI (hex)", 4),
    HexCode(kRdsEonSlot, "rds_eon_{n}_pin", "PIN (hex)", 4),
    HexCode(kRdsEonSlot, "rds_eon_{n}_linkage", "Linkage (hex)|Link (hex)", 4),
    NewColumn(List(kRdsEonSlot, "rds_eon_{n}_pty", "PTY", {})),
    Toggle(kRdsEonSlot, "rds_eon_{n}_tp", "TP"),
    OffAfterRestart(Toggle(kRdsEonSlot, "rds_eon_{n}_ta", "TA")),
    Toggle(kRdsEonSlot, "rds_eon_{n}_14b_burst", "14B burst"),
    NewColumn(Entry(kRdsEonSlot, "rds_eon_{n}_ps", "PS", 8)),
    Code(kRdsEonAfList, "rds_eon_{n}_af", "AF List", kListLength),
    Gray(Readout("rds_eon_{n}_af_status", "AF Status", nfnodata), kNotInternal),
};

// Alternative frequencies.

constexpr NfRow kMethodARow = List(kRdsAf, "rds_af{i}", "AF {i}", {}, 0, 1000);
constexpr RdsRow kUseMethodB{
    NewGroup(Always(Toggle(kRdsUseAfMethodB, "rds_use_af_method_b", "Use AF Method B|Use Method B|Method B"))),
    [](RdsGenerator& rds, const CNfParameter& use) { StGen_SetAfMethod(rds, use.GetValue() != 0 ? 2 : 0); }};
constexpr NfGrayRow kMethodA{NfGray::Equal, "rds_use_af_method_b", 0};
constexpr NfRow kAfNetworkRows[] = {
    NewColumn(Gray(Readout("rds_af_method_b_status_{n}", "Network {n}", nfnodata), kMethodA, kNotInternal)),
    Gray(Entry(kRdsAfMain, "rds_af_method_b_main_{n}", "Main", 6), kMethodA, kNotInternal),
    Gray(Entry(kRdsAfEqual, "rds_af_method_b_equal_{n}", "Equal", kAfNetworkLength), kMethodA, kNotInternal),
    Gray(Entry(kRdsAfRegional, "rds_af_method_b_regional_{n}", "Regional", kAfNetworkLength), kMethodA, kNotInternal),
};
constexpr int kNetworksInSection = 4;

constexpr NfRow kPublishedReadouts[] = {
    PublishedReadout("rds_status_inj_level", "RDS Injection Level|RDS Inj Level|RDS Inj", 150),
    PublishedReadout("rds_status_cur_ps", "RDS Current PS|RDS Cur PS|Cur PS", 1, nfstring),
    PublishedReadout("rds_status_cur_rt", "RDS Current RT|RDS Cur RT|Cur RT", 1, nfstring),
};

}  // namespace

void CRdsParameterSet::Declare(const Corvex_Trevo_RDS_Setup& setup, CNfParameterCallback* owner,
                               CReadMetadataNf& psReader, CReadMetadataNf& rtReader) {
    owner_ = owner;
    CNfBuilder& builder = *setup.builder;
    CNfTableDeclarer declarer(builder, owner);
    declarer.BeforeAdd([&](CNfParameter& parameter, const NfRow&, int) {
        parameter.grayList.AppendConditionsFrom(setup.grayConditions);
        parameters_[parameter.key] = &parameter;
    });
    DeclareMainPage(declarer, setup);
    DeclareStationId(declarer, setup, psReader, rtReader);
    DeclareTypeAndFlags(declarer, setup);
    builder.SetGroupTitle(MakeTitle("Advanced"), "rds_advanced");
    DeclareRows(declarer, kAdvancedRows);
    DeclareOtherNetworks(declarer, builder);
    DeclareFrequencies(declarer, setup);
    if (!setup.aboutOnMain) {
        builder.SetGroupTitle(MakeTitle("About"), "about");
        declarer.Declare(kVersion);
    }
    Find(kVersion.key)->SetQuiet(StGen_GetRdsLibraryVersion());
}

void CRdsParameterSet::DeclareRows(CNfTableDeclarer& declarer, std::span<const RdsRow> rows) {
    for (const auto& [row, effect] : rows) {
        declarer.Declare(row);
        if (effect) effects_[Find(row.key)] = effect;
    }
}

bool CRdsParameterSet::Apply(RdsGenerator& rds, const CNfParameter& parameter) const {
    const auto found = effects_.find(&parameter);
    if (found == effects_.end()) return false;
    found->second(rds, parameter);
    return true;
}

void CRdsParameterSet::DeclareMainPage(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup) {
    CNfBuilder& builder = *setup.builder;
    builder.SetGroupTitle(setup.pageTitle);
    builder.SetSectionTitle(MakeTitle("Main"), "rds_main");
    declarer.Declare(Always(List(kRdsEnable, "rds_enable", "RDS Mode|Mode",
                                 setup.externalInputs ? std::span<const NfChoiceRow>(kExternalModes) : kModes)));
    declarer.Declare(kLevel);
    if (setup.monoLevel) declarer.Declare(kMonoLevel);
    DeclareRows(declarer, kPiRows);
    if (setup.externalInputs) declarer.Declare(kExternalStatus);
    if (setup.aboutOnMain) declarer.Declare(kVersion);
    declarer.Declare(kOnAirRows);
    if (setup.externalInputs) declarer.Declare(kHint);
    declarer.Declare(kPublishedReadouts);

    builder.SetSectionTitle(MakeTitle("UECP"), "rds_uecp");
    builder.MarkNextParameter();
    for (int slot = 0; slot < kUecpSlots; ++slot) {
        declarer.DeclareItem(kUecpServerRows, slot);
        builder.MarkNextColumn();
    }
    declarer.Declare(kUecpRows);
}

void CRdsParameterSet::DeclareStationId(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup,
                                        CReadMetadataNf& psReader, CReadMetadataNf& rtReader) {
    setup.builder->SetGroupTitle(MakeTitle("Station ID|Stn ID|ID"), "station_id");
    const auto declareText = [&](std::span<const RdsRow> rows, const char* key, const std::string& text,
                                 CReadMetadataNf& reader, ReadMetadataSetup readerSetup) {
        DeclareRows(declarer, rows);
        Find(key)->SetQuiet(text);
        readerSetup.builder = setup.builder;
        readerSetup.target = Find(key);
        readerSetup.filesAllowed = setup.metadataFiles;
        readerSetup.grayConditions.AddCondition(NfGray::NotEqual, Find("rds_enable"), 1);
        reader.Init(readerSetup);
    };
    declareText(kPsRows, "rds_ps", setup.defaultPs, psReader, setup.psReader);
    declareText(kRtRows, "rds_rt", setup.defaultRt, rtReader, setup.rtReader);
    declarer.Declare(kMessageRows);
}

void CRdsParameterSet::DeclareTypeAndFlags(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup) {
    setup.builder->SetGroupTitle(MakeTitle("Program Type|Pgm Type|PTY"), "program_type");
    DeclareRows(declarer, kPtyRows);
    FillPtyItems(*Find("rds_pty_code"), RdsPtyNames());

    setup.builder->SetGroupTitle(MakeTitle("Flags"), "rds_flags");
    DeclareRows(declarer, kFlagRows);
    for (const auto& [key, isOffered] :
         {std::pair("rds_stereo", setup.stereoAuto), std::pair("rds_music", setup.musicAuto)}) {
        if (!isOffered) continue;
        CNfParameter& flag = *Find(key);
        flag.controlType = nfmultistring;
        for (const NfChoiceRow& item : kAutomaticFlag) flag.AddMultistringItem(MakeTitle(item.titles), item.value);
    }
    // These stand on a page before their switch.
    for (const char* key :
         {"rds_rt", "read_md_file_enable_rt", "read_md_file_name_rt", "read_md_url_rt", "md_template_rt"}) {
        CNfParameter* const parameter = setup.builder->FindParameterInCurrentCore(key);
        if (parameter) parameter->AddAutoGrayCondition(NfGray::NotEqual, Find("rds_rt_enable"), 1);
    }
}

void CRdsParameterSet::DeclareOtherNetworks(CNfTableDeclarer& declarer, CNfBuilder& builder) {
    builder.SetGroupTitle(MakeTitle("EON"), "eon");
    DeclareRows(declarer, kEonRows);
    for (int slot = 0; slot < kRdsEonParameterSlots; ++slot) {
        const std::string letter(1, static_cast<char>('A' + slot));
        builder.SetSectionTitle(MakeTitle(letter.c_str()), ("eon_slot_" + ToLowerString(letter)).c_str());
        declarer.DeclareItem(kEonSlotRows, slot);
        const std::string prefix = "rds_eon_" + std::to_string(slot + 1);
        Find(prefix + "_enable")->title.first.SearchReplace("{letter}", letter.c_str());
        FillPtyItems(*Find(prefix + "_pty"), RdsPtyNames());
    }
}

void CRdsParameterSet::DeclareFrequencies(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup) {
    CNfBuilder& builder = *setup.builder;
    builder.SetGroupTitle(MakeTitle("Alternative Frequencies|Alternative\nFrequencies|Alt Freq|Alt\nFreq|AF"),
                          "alt_freq");
    builder.SetSectionTitle(MakeTitle("Method A|A"), "method_a");
    const auto frequencies = std::make_shared<const std::vector<CNfParameterMultistringItem>>(BuildAfItems());
    for (int i = 0; i < setup.afCount; ++i) {
        if (i % setup.afPerRow == 0) builder.MarkNextColumn();
        declarer.DeclareItem(std::span(&kMethodARow, 1), i);
        CNfParameter& frequency = *Find("rds_af" + std::to_string(i));
        frequency.callbackId = kRdsAf + i;
        frequency.callbackIndex = -1;
        frequency.SetMultistringList(frequencies);
    }

    builder.SetSectionTitle(MakeTitle("Method B|B"), "method_b");
    DeclareRows(declarer, std::span(&kUseMethodB, 1));
    CNfParameter* const usesMethodB = Find(kUseMethodB.row.key);
    for (int i = 0; i < setup.afCount; ++i) {
        Find("rds_af" + std::to_string(i))->AddAutoGrayCondition(NfGray::Greater, usesMethodB, 0);
    }
    for (int network = 0; network < kRdsAfParameterNetworks; ++network) {
        if (network % kNetworksInSection == 0) {
            const std::string number = std::to_string(network / kNetworksInSection + 1);
            builder.SetSectionTitle(MakeTitle(("Method B " + number + "|B " + number).c_str()),
                                    ("method_b_" + number).c_str());
            if (network > 0) {
                builder.MarkNextParameter();
                builder.AddParameter(CNfParameter::ConstructLinked(owner_, usesMethodB));
            }
        }
        declarer.DeclareItem(kAfNetworkRows, network);
    }
    Find("rds_af_method_b_main_1")->SetQuiet("105.3");
    Find("rds_af_method_b_equal_1")->SetQuiet("104.8 105.9");
    Find("rds_af_method_b_regional_1")->SetQuiet("107.3 107.8");
}

CNfParameter* CRdsParameterSet::Find(const std::string& key) const {
    const auto found = parameters_.find(key);
    return found == parameters_.end() ? nullptr : found->second;
}

int CRdsParameterSet::Value(const std::string& key) const {
    const CNfParameter* const parameter = Find(key);
    return parameter ? parameter->GetValue() : 0;
}

std::string CRdsParameterSet::Text(const std::string& key) const {
    const CNfParameter* const parameter = Find(key);
    return parameter ? parameter->GetValueText() : std::string();
}

bool CRdsParameterSet::IsAnyUecpOn() const {
    for (int slot = 0; slot < kUecpSlots; ++slot) {
        if (Value("uecp_on_" + std::to_string(slot)) != 0) return true;
    }
    return false;
}

void CRdsParameterSet::ShowText(const std::string& key, const std::string& text) const {
    if (CNfParameter* const parameter = Find(key)) parameter->SetValueText(owner_, text);
}

void CRdsParameterSet::ShowValue(const std::string& key, int value) const {
    if (CNfParameter* const parameter = Find(key)) parameter->SetValue(owner_, value);
}

void CRdsParameterSet::ShowTitle(const std::string& key, const CStringAbbr& title, uint32_t colour) const {
    CNfParameter* const parameter = Find(key);
    if (!parameter) return;
    parameter->SetTitle(owner_, title);
    parameter->SetColour(owner_, colour);
}
