#include "snmplink/AgentSetup.h"

#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/files/ForeignFile.h"
#include "platform/system/Secrets.h"
#include "platform/system/SystemControl.h"
#include "platform/text/TextCodec.h"
#include "snmplink/EventLog.h"

namespace snmplink {
namespace {

constexpr uint32_t kSettleMs = 200;  // several settings that change together are applied together
constexpr int kOfEachKind = 2;       // communities and sinks
constexpr NfGrayRow kWhileTesting{NfGray::NotEqual, "snmp_test_mode", 0};
constexpr NfGrayRow kWhileEnabled{NfGray::NotEqual, "snmp_enable", 0};

constexpr NfRow Heading(const char* key, const char* title) {
    NfRow row = NfLabel(key, title, NfFlag::BreakBefore);
    row.gray = {kWhileTesting};
    return row;
}

constexpr NfRow Edit(const char* key, const char* title, bool (*isValid)(std::string_view), const char* text = "") {
    return {.key = key,
            .title = title,
            .control = nfedit,
            .type = nfstring,
            .text = text,
            .gray = {kWhileTesting, kWhileEnabled},
            .maxText = snmp::kLongestText,
            .isValidText = isValid};
}

constexpr NfRow kEnable = {
    .key = "snmp_enable", .title = "SNMP Enable|Enable", .control = nftoggle, .gray = {kWhileTesting}};
constexpr NfRow kLocation = Edit("snmp_syslocation", "Location|Loc", snmp::IsPlainText, "SysLocation");
constexpr const char* kLocationLink = "snmp_syslocation_link";
constexpr NfRow kContact = Edit("snmp_syscontact", "Contact|Cont", snmp::IsPlainText, "SysContact");
constexpr NfRow kReadOnly = Edit("snmp_community_ro{n}", "R/O {n}", snmp::IsCommunity);
constexpr NfRow kReadWrite = Edit("snmp_community_rw{n}", "R/W {n}", snmp::IsCommunity);

struct SinkRows {
    NfRow heading, address, community;
};
constexpr SinkRows kSinksV1 = {Heading("snmp_trap_v1_title", "Trap sinks (V1)|Trap (V1)"),
                               Edit("snmp_trapdest_v1_{n}", "IP", snmp::IsSinkAddress),
                               Edit("snmp_trapcomm_v1_{n}", "Comm", snmp::IsCommunity)};
constexpr SinkRows kSinksV2 = {Heading("snmp_trap_v2_title", "Trap sinks (V2c)|Trap (V2c)"),
                               Edit("snmp_trapdest_v2_{n}", "IP", snmp::IsSinkAddress),
                               Edit("snmp_trapcomm_v2_{n}", "Comm", snmp::IsCommunity)};

// A word that every unit had would be known to everybody. It is saved with the first change of any setting.
std::string MakeCommunity() {
    uint8_t bytes[6];
    platform::RandomBytes(bytes);
    return ToLowerString(BytesToHex(bytes, false));
}

CNfParameter* AddLink(CNfBuilder& tree, CNfParameter& master, const char* key, const char* title) {
    auto link = CNfParameter::ConstructLinked(nullptr, &master);
    link->key = key;
    link->title = MakeTitle(title);
    return tree.AddParameter(std::move(link));
}

}  // namespace

// --- Tree ---

CNfParameter* CAgentSetup::Declare(CNfBuilder& tree, const NfRow& row, int number) {
    CNfParameter* declared = nullptr;
    const auto finish = [&declared](CNfParameter& parameter, const NfRow& of, int) {
        parameter.Set(NfFlag::xPreset | NfFlag::NoModified);
        if (of.isValidText != snmp::IsPlainText) parameter.userMask = 0;  // they open the machine to the network
        if (of.isValidText == snmp::IsCommunity) NfMarkSecret(parameter, NfSecret::Word);
        declared = &parameter;
    };
    CNfTableDeclarer(tree, this).BeforeAdd(finish).DeclareItem({&row, 1}, number);
    return declared;
}

CNfParameter* CAgentSetup::DeclareLocation(CNfBuilder& tree) {
    NfRow row = kLocation;
    row.gray = {};  // it names the unit to everybody, whether SNMP is on or not
    return location_ = Declare(tree, row);
}

void CAgentSetup::DeclareEnable(CNfBuilder& tree) {
    enable_ = Declare(tree, kEnable);
}

void CAgentSetup::DeclareInfo(CNfBuilder& tree, CNfParameter* location, bool hasPlaceholder) {
    Declare(tree, Heading("snmp_info_title", "Info"));
    const bool isOnOtherPage = location || location_;
    if (isOnOtherPage) {
        const char* const key = location ? kLocation.key : kLocationLink;
        if (location) location_ = location;
        CNfParameter* const link = AddLink(tree, *location_, key, kLocation.title);
        link->AddAutoGrayCondition(NfGray::NotEqual, enable_, 0);
        link->AddAutoGrayCondition(NfGray::NotEqual, tree.FindParameterInCurrentCore(kWhileTesting.source), 0);
    } else {
        location_ = Declare(tree, kLocation);
    }
    if (!location && hasPlaceholder) {  // by which GUIs and the status page find it
        AddLink(tree, *location_, "placeholder_system_location_string", "System Location|System Loc|Sys Loc|Loc")
            ->Set(NfFlag::Visible, false);
    }
    contact_ = Declare(tree, kContact);
}

void CAgentSetup::DeclareAccess(CNfBuilder& tree) {
    Declare(tree, Heading("snmp_community_title", "Communities|Cmts"));
    for (int i = 0; i < kOfEachKind; ++i) readOnly_.push_back(Declare(tree, kReadOnly, i));
    for (int i = 0; i < kOfEachKind; ++i) readWrite_.push_back(Declare(tree, kReadWrite, i));
    for (const auto& [rows, sinks] : {std::pair(&kSinksV1, &sinksV1_), std::pair(&kSinksV2, &sinksV2_)}) {
        Declare(tree, rows->heading);
        for (int i = 0; i < kOfEachKind; ++i) {
            sinks->push_back({Declare(tree, rows->address, i), Declare(tree, rows->community, i)});
        }
    }
    const std::string word = MakeCommunity();
    readOnly_.front()->SetQuiet(word);
    sinksV1_.front().address->SetQuiet("127.0.0.1");
    sinksV1_.front().community->SetQuiet(word);
}

// Not only the switch: grey does not stop a web client from changing the others while it is on.
void CAgentSetup::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    hasChanged_ = true;
    thread_.Wake();
}

// --- The file ---

void CAgentSetup::Start(const std::string& file) {
    file_ = file;
    platform::CloseFileToForeignTexts(file_);  // it has the communities, and an RDS text can hold a file
    thread_.Start();
}

void CAgentSetup::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(hasChanged_ ? kSettleMs : platform::kForever)) {
        if (thread.LastWaitTimedOut() && hasChanged_.exchange(false)) Apply();
    }
}

snmp::AgentSettings CAgentSetup::ReadSettings() const {
    const auto read = [](const Sink& sink) {
        return snmp::TrapSink{sink.address->GetValueText(), sink.community->GetValueText()};
    };
    snmp::AgentSettings settings{enable_->GetValue() != 0, platform::Utf8FromText(location_->GetValueText()),
                                 platform::Utf8FromText(contact_->GetValueText())};
    for (int i = 0; i < kOfEachKind; ++i) {
        settings.readOnly.push_back(readOnly_[i]->GetValueText());
        settings.readWrite.push_back(readWrite_[i]->GetValueText());
        settings.sinksV1.push_back(read(sinksV1_[i]));
        settings.sinksV2.push_back(read(sinksV2_[i]));
    }
    return settings;
}

void CAgentSetup::Apply() {
    const snmp::AgentSettings settings = ReadSettings();
    // The machine is left alone until SNMP is switched on for the first time.
    if (!settings.isEnabled && !platform::FileExists(file_)) return;

    std::vector<std::string> refused;
    const std::vector<std::string> directives = snmp::MakeDirectives(settings, refused);
    for (const std::string& directive : refused) Warn("SNMP: \"" + directive + "\" is left out: forbidden characters");

    const auto keepWaiting = [this] { return thread_.IsRunning(); };
    if (file_ == platform::kSnmpSettingsPath) {
        if (!platform::ConfigureSnmp(directives, keepWaiting))
            Warn("SNMP: snmpd was not set up. Is it installed? See \"journalctl -u corvex-admin@snmp\"");
    } else if (WriteOwnFile(snmp::JoinDirectives(directives)) && !platform::ConfigureSnmp({}, keepWaiting)) {
        Warn("SNMP: " + file_ + " has changed; have snmpd read it");
    }
}

// True when it has changed. It holds the community words.
bool CAgentSetup::WriteOwnFile(const std::string& text) const {
    if (platform::ReadWholeFile(file_) == text) return false;
    std::string folder;
    SplitPath(file_, &folder, nullptr);
    if (!platform::IsOpenToOthers(folder)) {  // whoever names the file must not replace one of the engine's own
        Warn("SNMP: " + file_ + " is not written: it must lie on a drive of the settings folder");
        return false;
    }
    const bool isWritten = (folder.empty() || platform::MakeFolders(folder)) && platform::MakePrivateFile(file_) &&
                           platform::WriteWholeFile(file_, text);
    if (!isWritten) Warn("SNMP: " + file_ + " cannot be written");
    return isWritten;
}

}  // namespace snmplink
