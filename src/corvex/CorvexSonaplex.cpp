#include "corvex/CorvexSonaplex.h"

#include <algorithm>
#include <array>
#include <deque>
#include <utility>

#include "aoip/SxRPNf.h"
#include "aoip/SxRecvNf.h"
#include "aoip/SxSendNf.h"
#include "aoip/channels/SonaplexPpSend.h"
#include "aoip/sxrp/SxGPIO.h"
#include "corvex/BlockLimits.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/network/NfPbNetConfig.h"

namespace {

constexpr int kMpxRateFactor = aoip::StreamKindRateFactor(aoip::kStreamMpx);

struct NetworkChannelRow {
    const char *key, *titles;
    int kind = aoip::kStreamStandard;
};

constexpr NetworkChannelRow kInputs[] = {{"sx_in1", "Input 1|In 1"},
                                         {"sx_in2", "Input 2|In 2"},
                                         {"sx_mpx_in1", "MPX Input 1|MPX In 1|MPX 1", aoip::kStreamMpx},
                                         {"sx_mpx_in2", "MPX Input 2|MPX In 2|MPX 2", aoip::kStreamMpx}};

enum Output : int { kSpeaker, kHeadphone, kAux, kDecoded, kCompositeOut };
constexpr NetworkChannelRow kOutputs[] = {{"spk_out", "Speaker Output|Speaker Out|Spk Out"},
                                          {"hp_out", "Headphone Output|Headphone Out|HP Out"},
                                          {"aux_out", "Aux Output|Aux Out"},
                                          {"mpx1_dec_out", "MPX1 Decoded|MPX1 Dec|M1 Dec"},
                                          {"mpx1_out", "MPX1 Output|MPX1 Out|M1 Out", aoip::kStreamMpx}};

constexpr NfRow kSwitchedOffNote =
    aoip::LabelRow("sx_switched_off", "cathelp_sonaplex-main",
                   "Switch on Audio over IP on the page Corvex of the configuration.|Switch on Audio over IP\nin the "
                   "configuration.|See configuration");

void Describe(aoip::CSxChNfBase& channel, const NetworkChannelRow& row, int sampleRate, bool isFirst) {
    channel.key = row.key;
    channel.title = MakeTitle(row.titles, row.key);
    channel.kind = row.kind;
    channel.sampleRateOverride = sampleRate * aoip::StreamKindRateFactor(row.kind);
    channel.isFirstInRow = isFirst;
    channel.isCompactMargins = true;
    channel.gainEnabled = false;
}

}  // namespace

struct CCorvexSonaplex::Parts final : CUtilityTimerCallback, aoip::CSxRPNf_callback {
    void AddChannels(CNfBuilder& tree, const Setup& setup);
    void InitManagers(CNfBuilder& tree, int sampleRate);
    void OnTimer(CUtilityTimer* /*timer*/) override {
        for (aoip::CSonaplexPpSend& feed : feeds) feed.Maintenance();
    }
    void SaveSettings() override { saveSettings(); }
    int GetWebPort() override { return webPort; }

    bool isOn = false;
    std::function<void()> saveSettings;
    std::atomic<int> webPort{0};
    std::optional<uint32_t> interfaceIp;
    aoip::CSxRecvNf receivers;
    aoip::CSxSendNf senders;
    std::deque<aoip::CSonaplexPpSend> feeds;
    aoip::CSxGPIO gpio;
    aoip::CSxRPNf routing;
    CUtilityTimer timer;

    // Of the audio thread.
    CChannelRows programme{2 * kInputCount, kMaxBlockFrames};
    CChannelRows composites{kInputCount, kMpxRateFactor* kMaxBlockFrames};
};

CCorvexSonaplex::CCorvexSonaplex() = default;

CCorvexSonaplex::~CCorvexSonaplex() = default;

// --- Tree ---

void CCorvexSonaplex::Declare(CNfBuilder& tree, const Setup& setup) {
    parts_ = std::make_unique<Parts>();  // not sooner: its logs are not there yet
    Parts& my = *parts_;
    my.isOn = setup.isOn;
    my.saveSettings = setup.saveSettings;
    my.AddChannels(tree, setup);
    my.InitManagers(tree, setup.sampleRate);
    tree.SetGroupTitle(MakeTitle("Overview|All"), "sonaplex_main");
    if (!setup.isOn) CNfTableDeclarer(tree, nullptr).Declare(kSwitchedOffNote);
    my.receivers.CreateOverview();
    my.senders.CreateOverview();
    my.receivers.CreateChannelControls();
    my.senders.CreateChannelControls();
    tree.SetGroupTitle(MakeTitle("Routing"), "sx_routing");
    my.routing.CreateStatus();
    if (setup.isOn) return;
    my.receivers.ShowSwitchedOff();
    my.senders.ShowSwitchedOff();
}

void CCorvexSonaplex::Parts::AddChannels(CNfBuilder& tree, const Setup& setup) {
    constexpr int kPresets = 6, kLongestFifo = 80;
    CVirtualPreset_section* const presets = tree.primaryFile->FindOrAddSection("sxrecv");
    for (const NetworkChannelRow& row : kInputs) {
        aoip::CSxRecvChannelNf& channel = receivers.AddChannel();
        Describe(channel, row, setup.sampleRate, &row == kInputs);
        channel.presets = {presets, kPresets};
        channel.hasDummyLabel = row.kind == aoip::kStreamMpx;
    }
    for (const NetworkChannelRow& row : kOutputs) {
        aoip::CSxSendChannelNf& channel = senders.AddChannel();
        Describe(channel, row, setup.sampleRate, &row == kOutputs);
        channel.fifoMax = kLongestFifo;
    }
    feeds.emplace_back(*senders.GetChannel(kDecoded), *setup.composite).group = kNfAudioGroupListening;
    feeds.emplace_back(*senders.GetChannel(kCompositeOut), *setup.composite).SetLevelOverride(0);
    for (aoip::CSonaplexPpSend& feed : feeds) feed.Init();
}

void CCorvexSonaplex::Parts::InitManagers(CNfBuilder& tree, int sampleRate) {
    aoip::CSxRecvNfSettings inputs;
    aoip::CSxSendNfSettings outputs;
    inputs.tree = outputs.tree = &tree;
    inputs.sampleRate = outputs.sampleRate = sampleRate;
    inputs.sendManager = &senders;
    outputs.receiveManager = &receivers;
    outputs.clockTickMs = 1;
    receivers.Init(inputs);
    senders.Init(outputs);
    routing.Init({.sendManager = &senders, .receiveManager = &receivers, .tree = &tree, .host = this, .gpio = &gpio});
}

void CCorvexSonaplex::InitGpio(int inputPorts, int outputPorts, aoip::CSxGPIO_Callback& callback) {
    parts_->gpio.Init(inputPorts, outputPorts, &callback);
    if (!parts_->isOn) parts_->gpio.Stop();
}

// --- Life ---

void CCorvexSonaplex::Start() {
    constexpr int kFeedMaintenanceMs = 200;
    if (!parts_->isOn) return;
    parts_->receivers.Start();
    parts_->senders.Start();
    parts_->routing.Start();
    parts_->timer.SetName("CCorvexSonaplex::timer");
    parts_->timer.Start(parts_.get(), kFeedMaintenanceMs);
}

void CCorvexSonaplex::SetWebPort(int port) {
    parts_->webPort = port;
}

void CCorvexSonaplex::SignalStop() {
    if (!parts_) return;
    parts_->timer.Suspend();
    parts_->gpio.Stop();
    parts_->routing.PrimeKill();
    parts_->senders.SignalStop();
    parts_->receivers.SignalStop();
}

void CCorvexSonaplex::Stop() {
    if (!parts_) return;
    parts_->timer.Stop();
    parts_->routing.Quit();  // first, since its clients work the channels
    for (aoip::CSonaplexPpSend& feed : parts_->feeds) feed.Stop();
    parts_->senders.Stop();
    parts_->receivers.Stop();
}

// --- Audio thread ---

void CCorvexSonaplex::ReadInputs(int frames) {
    Parts& my = *parts_;
    if (!my.isOn) return;
    for (int i = 0; i < kInputCount; ++i) {
        my.receivers.GetChannelAudio(i, my.programme.Get() + 2 * i, false, frames);
        my.receivers.GetChannelAudio(kInputCount + i, my.composites.Get() + i, false, kMpxRateFactor * frames);
    }
}

const int32_t* const* CCorvexSonaplex::GetInput(int index) const {
    return parts_->isOn ? parts_->programme.Get() + 2 * index : nullptr;
}

const int32_t* CCorvexSonaplex::GetMpxInput(int index) const {
    return parts_->isOn ? parts_->composites[index] : nullptr;
}

void CCorvexSonaplex::FeedOutputs(const Monitors& monitors, int frames) {
    if (!parts_->isOn) return;
    const aoip::CSxSendNf& senders = parts_->senders;
    senders.GetChannel(kSpeaker)->FeedAudio(monitors.speaker, frames);
    senders.GetChannel(kHeadphone)->FeedAudio(monitors.headphone, frames);
    senders.GetChannel(kAux)->FeedAudio(monitors.aux, frames);
}

// --- Maintenance timer ---

void CCorvexSonaplex::FollowNetwork(const CNfPbNetConfig& adapter) {
    Parts& my = *parts_;
    const uint32_t address = adapter.GetAddress();
    if (!my.isOn || std::exchange(my.interfaceIp, address) == address) return;
    const CNfPbNetConfig::Controls controls = adapter.GetControls();
    my.routing.SetNetworkConfig({address, [&adapter] { return adapter.GetLinkMbits() != 0; }, controls.dhcp,
                                 controls.address, controls.netmask, controls.gateway, controls.apply});
}

bool CCorvexSonaplex::IsOn() const {
    return parts_->isOn;
}

bool CCorvexSonaplex::TakesMonitors() const {
    const auto isActive = [this](Output output) { return parts_->senders.GetChannel(output)->IsActive(); };
    return parts_->isOn && std::ranges::any_of(std::array{kSpeaker, kHeadphone, kAux}, isActive);
}

std::string CCorvexSonaplex::GetSourceText(int input) const {
    return parts_->isOn ? parts_->receivers.GetChannel(input)->GetSourceText(false) : "";
}

aoip::CSxRPNf& CCorvexSonaplex::GetRouting() {
    return parts_->routing;
}

aoip::CSxGPIO& CCorvexSonaplex::GetGpio() {
    return parts_->gpio;
}
