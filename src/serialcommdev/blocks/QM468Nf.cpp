#include "serialcommdev/blocks/QM468Nf.h"

#include "newframeworklib/params/NfCopyBound.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/serial/UsbBridge.h"
#include "platform/system/SystemControl.h"
#include "serialcommdev/blocks/CardRows.h"

namespace serialcommdev {
namespace {

constexpr int32_t kFpgaVersionBase = 0x70000000;
constexpr std::array kAesPresentBits = {4, 5, 6, 0};

}  // namespace

// --- Trees ---

void CQM468Nf::DeclareConfig(CNfBuilder& config) {
    CNfTableDeclarer declarer(config, nullptr, settings_);
    declarer.Declare(NfGroup("qm468_settings", "QM468 Settings|QM468"));
    declarer.Declare(
        {.key = "qm468_enable", .title = "Use QM468", .control = nftoggle, .field = NfField<&Settings::isEnabled>});
    DeclareList(declarer, {.key = "qm468_port", .title = "Port", .field = NfField<&Settings::port>}, ListPorts());
    declarer.Declare({.key = "qm468_debug_logging",
                      .title = "Debug logging|Debug",
                      .control = nftoggle,
                      .field = NfField<&Settings::logsQueries>});
}

bool CQM468Nf::IsEnabled() const {
    return NfCopyBound(settings_).isEnabled;
}

void CQM468Nf::BuildStatus(CNfBuilder& tree, const Setup& setup) {
    tree.SetGroupTitle(MakeTitle("QM468"), "qm468");
    NfRow versionRow = NfLabel("qm468_fpga_version", "FPGA Version: %s|FPGA: %s");
    versionRow.type = nfint;
    versionRow.value = kFpgaVersionBase;
    auto version = NfMakeParameter(versionRow);
    version->translation = "x == 0x70000000 and 'Unknown' or string.format('0x%x', x - 0x70000000)";
    fpgaVersion_ = tree.AddParameter(std::move(version));
    if (setup.monitorsPower) {
        powerStatus_ = tree.AddParameter(NfMakeParameter(TextRow("qm468_power", "Power Supply|PSU", "Unknown")));
    }
}

// --- Life ---

bool CQM468Nf::Init(const Setup& setup, const QM468Values& values) {
    const Settings settings = NfCopyBound(settings_);
    if (setup.portOverride.empty() && !settings.isEnabled) return true;
    setup_ = setup;
    values_ = values;
    portName_ = setup.portOverride.empty() ? FormatString("COM%i", settings.port) : setup.portOverride;
    return manager_.Start(
        {.link = {.portName = portName_, .displayName = "QM468", .bypassCommand = "b 1", .needsFpga = true},
         .qm468 = &values_,
         .callback = this,
         .pollsPower = setup.monitorsPower && !setup.aesStateIsInputOk,
         .pollsAesInputs = setup.pollsAesInputs,
         .logsQueries = settings.logsQueries},
        error_);
}

void CQM468Nf::Stop() {
    manager_.Stop();
    power_ = Power::Unknown;
}

void CQM468Nf::Maintain(platform::TickMs now) {
    if (!IsRunning()) return;
    manager_.Maintain(now);
    if (fpgaVersion_) fpgaVersion_->SetValue(nullptr, kFpgaVersionBase + (manager_.GetFPGAVersion() & 0x0FFFFFFF));
}

// --- Orders ---

void CQM468Nf::SetValues(const QM468Values& values) {
    manager_.PropagateQM468([&] { values_ = values; });
}

void CQM468Nf::SetBypass(bool on) {
    if (!IsRunning()) return;
    const std::scoped_lock lock(bypassLock_);
    bypass_ = on;
    SendBypass();
}

// Three times, since nobody looks at the answer.
void CQM468Nf::SendBypass() {
    for (int i = 0; i < 3 && bypass_; ++i) manager_.GetHandler().Enqueue(CQM424_Command{'b', {*bypass_}});
}

bool CQM468Nf::ResetCard(const std::function<bool()>& keepWaiting) {
    constexpr uint32_t kLimitMs = 10000;
    if (!IsRunning()) return false;
    manager_.GetHandler().Enqueue(CQM424_Command{'x'});
    manager_.GetHandler().Enqueue(CQM424_Command{'r', {0x7E}});
    manager_.SendEverythingAgain();
    manager_.PropagateQM468();
    return manager_.CheckFpgaRoundTrip(kLimitMs, keepWaiting);
}

bool CQM468Nf::IsInputOk() const {
    if (!IsRunning() || !setup_.monitorsPower) return false;
    if (!setup_.aesStateIsInputOk) return power_ == Power::Good;
    const int state = manager_.GetAesInputState();
    return state >= 1 && state <= 3;
}

// --- The card's thread ---

void CQM468Nf::OnReinit(int tryNumber) {
    ShowAesInputs(std::nullopt);
    ShowPower(Power::Unknown);
    if (const auto bridge = platform::FindUsbBridge(platform::FindSerialDevice(portName_))) bridge_ = bridge;
    if (IsBridgeResetDue(tryNumber)) ResetUartBridge(tryNumber);
}

// The manager hears everything too: it keeps the AES input's state.
bool CQM468Nf::OnHandlerEvent(const CardEvent& event) {
    if (event.kind == CardEvent::BoardReady) {
        const std::scoped_lock lock(bypassLock_);
        SendBypass();
    }
    if (const auto isGood = ReadPowerAnswer(event)) ShowPower(*isGood ? Power::Good : Power::Failed);
    const CFPGA_Query* const read = event.fpgaQuery;
    if (read && read->tag == QueryTag::AesInputs && read->result != CFPGA_Query::kFailed) {
        DebugPrintf("Got 7311: %x\n", read->result);
        ShowAesInputs(read->result);
    }
    return false;
}

void CQM468Nf::ShowPower(Power power) {
    power_ = power;
    const char* const text = power == Power::Unknown ? "Unknown" : power == Power::Good ? "OK" : "FAIL";
    if (powerStatus_) powerStatus_->SetValueText(nullptr, text);
}

void CQM468Nf::ShowAesInputs(std::optional<int32_t> inputs) {
    int present = 0;
    for (size_t i = 0; i < kAesPresentBits.size(); ++i) present |= (inputs.value_or(0) >> kAesPresentBits[i] & 1) << i;
    aesPresent_ = present;
    for (int i = 0; CNfParameter* const status : aesStatus_) {
        const bool isPresent = IsAesPresent(i++);
        if (status) status->SetValueText(nullptr, !inputs ? "Unknown" : isPresent ? "AES Present" : "Absent");
    }
}

bool CQM468Nf::IsBridgeResetDue(int tryNumber) {
    constexpr int kFirst = 4, kEvery = 10, kNoMoreFrom = 50;
    return tryNumber % kEvery == kFirst && tryNumber < kNoMoreFrom;
}

// The USB-to-UART bridge on the card may hang; only a port that has been seen behind one can be helped.
void CQM468Nf::ResetUartBridge(int tryNumber) {
    constexpr uint32_t kSettleMs = 500;
    if (!bridge_) return;
    const auto logToBoth = [](int level, const std::string& text) {
        for (const char* const name : {"Event", kCardLog}) {
            CLogMgrClient log;
            log.SetLogMgr(GetLogMgr(), name);
            log.Log(level, "QM468 - %s", text.c_str());
        }
    };
    logToBoth(kLogWarning, FormatString("%i init failures. Attempting UART device reset.", tryNumber));
    logToBoth(kLogInfo, "Disabling UART Bridge.");
    if (!platform::ResetUsbBridge(*bridge_)) return logToBoth(kLogWarning, "The UART Bridge could not be reset.");
    logToBoth(kLogInfo, "Re-enabling UART Bridge.");
    platform::SleepMs(kSettleMs);
}

}  // namespace serialcommdev
