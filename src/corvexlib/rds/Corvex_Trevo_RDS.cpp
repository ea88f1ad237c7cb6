#include "corvexlib/rds/Corvex_Trevo_RDS.h"

#include "corvexlib/rds/RdsGuiHelpers.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "stereogen/rds/text/RdsCharset.h"
#include "stereogen/rds/text/RdsPtyNames.h"
#include "stereogen/rds/uecp/UecpLinkState.h"
#include "stereogen/rds/uecp/UecpServer.h"

namespace {

constexpr int kTimerMs = 250;
constexpr float kUnusedTaTimeout = 5;  // seconds
constexpr uint32_t kErrorColour = 0xFF8080, kWarningColour = 0xFFC0C0;

struct AfListError {
    int result;
    const char* text;
};
constexpr AfListError kAfListErrors[] = {
    {kEonAfIncomplete, "Number of values not divisible by 3"},
    {kEonAfBadMethod, "Invalid Method Number (4-9 only)"},
    {kEonAfBadFrequency, "Invalid Freq (87.6-107.9 only)"},
};

std::string TextOfAfListResult(int result) {
    if (result >= 0) return FormatString("AF OK: %i value(s)", result);
    for (const AfListError& error : kAfListErrors) {
        if (error.result == result) return error.text;
    }
    return FormatString("Error at char %i", -result);
}

}  // namespace

CCorvex_Trevo_RDS::~CCorvex_Trevo_RDS() {
    Stop();
}

void CCorvex_Trevo_RDS::SetGenerator(RdsGenerator* rds, UecpLinkState* link) {
    rds_ = rds;
    link_ = link;
    servers_.Bind(rds, link);
    StGen_SetRdsGeneratorFlag(*rds, true);
    StGen_SetRdsGroupOption(*rds, false);  // texts are translated here
    StGen_SetRdsCallbacks(*rds, this);
}

void CCorvex_Trevo_RDS::Setup(const Corvex_Trevo_RDS_Setup& setup) {
    parameters_.Declare(setup, this, psReader_, rtReader_);
    status_.emplace(parameters_, setup.externalDecoder, platform::TickCount());
}

float CCorvex_Trevo_RDS::GetInjectionLevel() const {
    return rds_ ? StGen_GetRdsInjectionLevel(*rds_, isStereo_) : 0;
}

void CCorvex_Trevo_RDS::SignalStop() {
    psReader_.SignalStop();
    rtReader_.SignalStop();
    timer_.Suspend();
    servers_.SignalStop();
}

void CCorvex_Trevo_RDS::Stop() {
    SignalStop();
    timer_.Stop();
    psReader_.Stop();
    rtReader_.Stop();
    servers_.Stop();
    if (rds_) StGen_SetRdsCallbacks(*rds_, nullptr);
    rds_ = nullptr;
}

// Changes.

void CCorvex_Trevo_RDS::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!rds_ || (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded)) return;
    if (parameter) return Apply(*parameter);
    if (kind == NfKind::Loaded) Start();
    ApplyDeferred();
}

void CCorvex_Trevo_RDS::Start() {
    MigrateDecimalPi();
    isStarted_ = true;
    ApplyUecpAddressing();
    for (int slot = 0; slot < kUecpSlots; ++slot) ApplyUecpServer(slot);
    timer_.SetName("CCorvex_Trevo_RDS::timer");
    timer_.Start(this, kTimerMs);
}

// Old settings have the PI as a decimal number. Theirs for 3712 meant the hexadecimal default.
void CCorvex_Trevo_RDS::MigrateDecimalPi() {
    constexpr int kOldDefault = 3712, kDefault = 0x3712;
    const std::string text = parameters_.Text("rds_pi");
    if (text.empty()) return;
    const int pi = RdsNumberOf(text, 10);
    parameters_.Find("rds_pi_hex")->SetText(FormatString("%X", pi == kOldDefault ? kDefault : pi));
    parameters_.Find("rds_pi")->SetText("");
}

void CCorvex_Trevo_RDS::Apply(const CNfParameter& parameter) {
    if (parameters_.Apply(*rds_, parameter)) return;
    const int id = parameter.callbackId, item = parameter.callbackIndex, value = parameter.GetValue();
    const std::string text = parameter.HoldsText() ? parameter.GetValueText() : std::string();
    if (id >= kRdsAf && id < kUecpPort) return StGen_SetAf(*rds_, id - kRdsAf, value == 0 ? -1 : value);

    switch (id) {
        case kRdsEnable:
            return ApplyEnable(value);
        case kRdsLevel:
        case kRdsLevelMono:
            return ApplyInjectionLevel();
        case kRdsRbdsMode:
            return FillPtyItems(*parameters_.Find("rds_pty_code"), value == 1 ? RbdsPtyNames() : RdsPtyNames());
        case kRdsStereo:
            return ApplyStereoFlag();
        case kRdsTpEnable:
            if (value == 0) parameters_.Find("rds_ta")->SetRaw(0);  // its switch turns grey
            return StGen_SetTp(*rds_, value != 0);
        case kRdsTa:
            return ApplyTa(value != 0);
        case kRdsTaTimeout:
            StGen_SetTaTimeout(*rds_, value > 0 ? static_cast<float>(value) : kUnusedTaTimeout);
            return StGen_SetTaTimeoutEnabled(*rds_, value > 0);

        case kRdsGroupSeq:
        case kRdsExtGroupSeq:
            areSequencesChanged_ = true;
            return;

        case kRdsEonSlot:
            changedEonSlots_ |= 1U << item;
            return;
        case kRdsEonAfList:
            changedEonAfLists_ |= 1U << item;
            return;

        case kRdsAfMain:
        case kRdsAfEqual:
        case kRdsAfRegional:
            return ApplyAfNetwork(id - kRdsAfMain, item, text);

        case kUecpOn:
            ApplyUecpServer(item);
            // Else what automation has left stays on air: to set a value that a page already shows is no change.
            if (isStarted_ && !parameters_.IsAnyUecpOn()) StGen_ApplyStoredSettings(*rds_);
            return;
        case kUecpPort:
            return ApplyUecpServer(item);
        case kUecpAddressing:
            return ApplyUecpAddressing();
        case kUecpSlowLabeling:
            link_->slowLabelingRestricted = value == 0;
            return;
        default:
            return;
    }
}

void CCorvex_Trevo_RDS::ApplyEnable(int mode) {
    if (mode != 0) StGen_SetRdsSource(*rds_, mode - 1);
    StGen_SetRdsEnabled(*rds_, mode != 0);
    parameters_.ShowTitle("rds_hint", MakeTitle(mode < 2 ? ""
                                                         : "19 KHz reference is not required.\n"
                                                           "It will be synthesized from the RDS.|"
                                                           "19 KHz reference is not required|"
                                                           "19 KHz ref is not required|19 KHz ref is not req'd|"
                                                           "19k ref is not req'd|19k ref not req'd|19k not req'd"));
    for (int slot = 0; slot < kUecpSlots; ++slot) ApplyUecpServer(slot);
}

void CCorvex_Trevo_RDS::ApplyTa(bool ta) {
    taNote_ = Note::None;
    StGen_SetTa(*rds_, ta, RdsCaller::Operator, this);
    parameters_.ShowValue("rds_ta_status", ta);
}

void CCorvex_Trevo_RDS::ApplyInjectionLevel() {
    const CNfParameter* const mono = parameters_.Find("rds_level_mono");
    const bool hasMonoLevel = mono && mono->GetValue() > 0;
    StGen_SetRdsInjectionLevels(*rds_, static_cast<float>(parameters_.Find("rds_level")->GetFloatValue()),
                                hasMonoLevel ? static_cast<float>(mono->GetFloatValue()) : -1);
}

// Sends changes only: in between automation may have set the flag.
void CCorvex_Trevo_RDS::ApplyStereoFlag() {
    constexpr int kAuto = 2;
    const int setting = parameters_.Value("rds_stereo");
    const bool flag = setting == kAuto ? isStereo_.load() : setting != 0;
    if (sentStereo_.exchange(flag) != flag) StGen_SetStereoFlag(*rds_, flag);
}

void CCorvex_Trevo_RDS::ApplyAfNetwork(int kind, int network, const std::string& text) {
    constexpr int kFirstError = 1024;
    constexpr const char* kErrors[] = {"Main freq error", "Equal parse error", "Regional parse error"};
    auto& results = afResults_[static_cast<size_t>(network)];
    const int result = StGen_SetAfMethodBList(*rds_, network, kind, text);
    // A list with a wrong character counts 0 frequencies.
    results[static_cast<size_t>(kind)] = TrimmedCopy(text).empty() ? 0 : result == 0 ? kFirstError : result;

    const std::string number = std::to_string(network + 1);
    std::string title = "Network " + number;
    uint32_t colour = kNfNoColour;
    for (size_t i = results.size(); i-- > 0;) {
        if (results[i] < kFirstError) continue;
        title = kErrors[i];
        colour = kErrorColour;
    }
    parameters_.ShowTitle("rds_af_method_b_status_" + number, MakeTitle(title.c_str()), colour);
}

// Station automation.

void CCorvex_Trevo_RDS::ApplyUecpServer(int slot) {
    constexpr int kTextMode = 0x100, kTransportMask = 0xFF, kUdp = 2, kHighestPort = 65535, kInternal = 1;
    if (!isStarted_) return;
    const std::string number = std::to_string(slot);
    const int setting = parameters_.Value("uecp_on_" + number);
    const int port = RdsNumberOf(parameters_.Text("uecp_port_dec_" + number), 10);
    const std::string owner = FindPortOwner(port);
    const bool isOn = parameters_.Value("rds_enable") == kInternal && setting != 0 && port > 0 && port <= kHighestPort;
    CUecpServers::Settings wanted;
    if (isOn && !owner.empty()) {
        CEventWarnings().Warn("UECP: port %i belongs to %s, so it is not opened", port, owner.c_str());
    } else if (isOn) {
        wanted = {.transport = (setting & kTransportMask) == kUdp ? UecpTransport::Udp : UecpTransport::Tcp,
                  .textMode = (setting & kTextMode) != 0,
                  .port = port};
    }
    servers_.Apply(slot, wanted);
}

void CCorvex_Trevo_RDS::ApplyUecpAddressing() {
    if (!isStarted_) return;
    bool isAnyUsed = false;
    const auto fill = [&](const char* key, std::array<UecpLinkState::Address, kUecpAddresses>& addresses) {
        std::string text = parameters_.Text(key);
        SearchReplace(text, ",", " ");
        std::vector<std::string> pieces = SplitString(text, ' ', {.unquote = true});
        pieces.resize(kUecpAddresses);
        for (size_t i = 0; i < pieces.size(); ++i) {
            addresses[i].address = RdsCodeOf(pieces[i]);
            addresses[i].used = !pieces[i].empty();
            isAnyUsed = isAnyUsed || !pieces[i].empty();
        }
    };
    fill("uecp_sites", link_->sites);
    fill("uecp_encoders", link_->encoders);
    link_->dataSet = RdsCodeOf(parameters_.Text("uecp_dsn"));
    link_->programmeService = RdsCodeOf(parameters_.Text("uecp_psn"));
    link_->filterOn = isAnyUsed || link_->dataSet != 0 || link_->programmeService != 0;
}

// What belongs together is applied together, once its parameters have settled.

void CCorvex_Trevo_RDS::ApplyDeferred() {
    link_->useStoredOnDrop = parameters_.Value("uecp_internal") != 0;
    if (areSequencesChanged_.exchange(false)) ApplyGroupSequences();
    const uint32_t slots = changedEonSlots_.exchange(0), afLists = changedEonAfLists_.exchange(0);
    for (int slot = 0; slot < kRdsEonParameterSlots; ++slot) {
        if (slots >> slot & 1) ApplyEonSlot(slot);
        if (afLists >> slot & 1) ApplyEonAfList(slot);
    }
}

void CCorvex_Trevo_RDS::ApplyGroupSequences() {
    const std::string main = TrimmedCopy(parameters_.Text("rds_group_seq"));
    const std::string substitutes = TrimmedCopy(parameters_.Text("rds_ext_group_seq"));
    StGen_SetCustomGroupSequence(*rds_, !main.empty() || !substitutes.empty());
    StGen_SetGroupSequence(*rds_, main);
    StGen_SetExtGroupSequence(*rds_, substitutes);
}

void CCorvex_Trevo_RDS::ApplyEonSlot(int slot) {
    const std::string prefix = "rds_eon_" + std::to_string(slot + 1) + "_";
    const auto value = [&](const char* key) { return parameters_.Value(prefix + key); };
    const auto text = [&](const char* key) { return parameters_.Text(prefix + key); };
    const int pin = RdsCodeOrNone(text("pin")), linkage = RdsCodeOrNone(text("linkage"));

    StGen_SetEonSlotPsn(*rds_, slot, RdsCodeOrNone(text("psn")));
    StGen_SetEonPi(*rds_, slot, RdsCodeOf(text("pi")));
    StGen_SetEonPs(*rds_, slot, TextToRds(text("ps")));
    StGen_SetEonPty(*rds_, slot, value("pty"));
    StGen_SetEonHasPin(*rds_, slot, pin >= 0);
    StGen_SetEonPin(*rds_, slot, std::max(pin, 0));
    StGen_SetEonTp(*rds_, slot, value("tp") != 0);
    StGen_SetEonTa(*rds_, slot, value("ta") != 0);
    StGen_SetEonHasLinkage(*rds_, slot, linkage >= 0);
    StGen_SetEonLinkage(*rds_, slot, std::max(linkage, 0));
    StGen_SetEon14bBurst(*rds_, slot, value("14b_burst") != 0);
    StGen_SetEonSlotEnabled(*rds_, slot, value("enable") != 0);
}

void CCorvex_Trevo_RDS::ApplyEonAfList(int slot) {
    const std::string prefix = "rds_eon_" + std::to_string(slot + 1);
    const int result = StGen_SetEonAfList(*rds_, slot, parameters_.Text(prefix + "_af"));
    parameters_.ShowTitle(prefix + "_af_status", MakeTitle(TextOfAfListResult(result).c_str()),
                          result < 0 ? kWarningColour : kNfNoColour);
}

// Status.

void CCorvex_Trevo_RDS::OnTimer(CUtilityTimer*) {
    if (const Note note = taNote_.exchange(Note::None); note != Note::None) {
        const bool ta = note == Note::TaOn;
        // An announcement that has ended must not come back with the operator's settings.
        if (!ta) StGen_SetTa(*rds_, false, RdsCaller::Operator, this);
        parameters_.ShowValue("rds_ta", ta);
        parameters_.ShowValue("rds_ta_status", ta);
    }
    ApplyStereoFlag();
    (void)platform::LocalOffsetFileTime();  // the encoder itself may not look for summer time
    status_->Update(*rds_, *link_, GetInjectionLevel(), platform::TickCount());
}
