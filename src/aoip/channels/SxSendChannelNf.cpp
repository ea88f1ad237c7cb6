#include "aoip/channels/SxSendChannelNf.h"

#include <algorithm>
#include <utility>

namespace aoip {

namespace {

// The value of a mode is its samples for each packet. The last one is the default.
std::vector<NfChoiceRow> ListStreamModes(int kind, const SxSendChannelSettings& settings, bool isHighRate) {
    constexpr NfChoiceRow kModes[][2] = {
        {{"Low Latency|LL", 48}, {"Standard|Std", 240}},
        {{"Low Latency (1000pps)|LL (1000pps)", 48}, {"SX Surround (800pps)|SX Sur (800pps)|Sur (800pps)", 60}},
        {{"MPX Low Latency|MPX LL", 192}, {"MPX Standard|MPX Std", 720}},
        {{"MPX+ Low Latency|MPX+ LL", 384}, {"MPX+ Standard|MPX+ Std", 720}}};
    const bool isFastTick = settings.clockTickMs == 1;
    std::vector<NfChoiceRow> modes;
    if (kind == kStreamStandard && isFastTick && settings.offers125us)
        modes.push_back({isHighRate ? "125us" : "125us (in groups)", 6});
    if (kind == kStreamStandard && isHighRate) {
        modes.push_back({"1ms", 48});
    } else {
        modes.insert(modes.end(), kModes[kind] + (isFastTick ? 0 : 1), std::end(kModes[kind]));
    }
    return modes;
}

}  // namespace

void CSxSendChannelNf::Init(const SxSendChannelSettings& settings, std::function<SxSdpOffer()> describeHost) {
    settings_ = settings;
    describeHost_ = std::move(describeHost);
    InitBase(settings);
    lineOptions_ = {isCompactMargins, settings.isSynchronous && !optsOutOfSynchronous,
                    settings.makeFastSender != nullptr};
    sender_ = settings.makeFastSender ? settings.makeFastSender(*this) : std::make_unique<CSxSend>();
    sender_->Setup({.name = GetLogName(),
                    .kind = kind,
                    .engineRate = GetSampleRate(),
                    .maxClockJump = settings.maxClockJump,
                    .isSynchronous = lineOptions_.isSynchronous,
                    .prefersRaw = settings.prefersRaw,
                    .detectsSilence = detectsSilence,
                    .makeSocket = settings.makeSocket});
    if (requiresClockSync) sender_->SetResampler(false);
}

void CSxSendChannelNf::Stop() {
    download_.Detach();
    sender_->Stop();
}

// --- Page ---

void CSxSendChannelNf::CreateControls() {
    constexpr int kLongestText = 256, kLongestOwnSdp = 2048, kSilenceTenthsDb = -1440;
    const CChannelPage page = OpenPage();
    CreateStatistics(page, SendStatisticsLines({}, lineOptions_).size());
    if (hasLevelReadout) {
        NfRow readout = NfLabel("_level_readout", "Loudness: %.01f LKFS");
        readout.type = nffloat;
        readout.scale = 10;
        readout.value = kSilenceTenthsDb;
        levelReadout_ = page.Add(readout);
    }
    CreateChannelEdit(page, kNfEditNumber, kLongestText);
    CreateTake(page);
    name_ = page.Add(TextRow("_psnm_edit", "Name", kNameLength, "sx_send_name"));
    label_ = page.Add(TextRow("_label_edit", "Label", kLabelLength, "sx_send_name"));
    CreateEnable(page);
    CreateStreamMode(page);
    if (declareOwnControls) declareOwnControls(page);
    CreateGainParameter(page);
    CreateTuning(page);
    download_.Init(page, key + keySuffix, [this] {
        const std::string name = title.first.GetLongestText() + " @ " + describeHost_().hostName;
        return CSxSDP_SendNf::File{name, GetSdp()};
    });
    currentSdp_ = page.Add({.key = "_current_sdp",
                            .control = nftext,
                            .type = nfstring,
                            .set = kNotKept,
                            .clear = NfFlag::Visible,
                            .maxText = kLongestOwnSdp});
    if (declareExtras) declareExtras(page);
}

void CSxSendChannelNf::CreateEnable(const CChannelPage& page) {
    std::unique_ptr<CNfParameter> enable = page.Make({.key = "_enable",
                                                      .title = lineOptions_.isHighRate ? "Enable (MLNX)" : "Enable",
                                                      .control = nftoggle,
                                                      .max = 1,
                                                      .value = 1,
                                                      .helpId = "sx_enable",
                                                      .id = kEnableId});
    enable->confirmText = settings_.enableConfirmText;
    enable_ = page.Add(std::move(enable));
    if (requiresClockSync && showsClockSyncLabel)
        page.Add(LabelRow("_enable_resampler", "", "Clock Sync Required|Clock Sync Req'd|Sync Req'd"));
}

void CSxSendChannelNf::CreateStreamMode(const CChannelPage& page) {
    const std::vector<NfChoiceRow> modes = ListStreamModes(kind, settings_, lineOptions_.isHighRate);
    const bool hasChoice = modes.size() > 1;
    streamMode_ = page.Add({.key = "_sendsize",
                            .title = "Stream Mode|Strm Mode|Strm",
                            .control = nfmultistring,
                            .max = 1024,
                            .value = modes.back().value,
                            .choices = modes,
                            .set = hasChoice ? NfFlag::BreakBefore : NfFlag::NoLoad,
                            .clear = hasChoice ? CNfFlagSet() : NfFlag::Visible,
                            .helpId = "sx_stream_mode",
                            .id = kStreamModeId});
}

void CSxSendChannelNf::CreateTuning(const CChannelPage& page) {
    if (detectsSilence) {
        page.Add({.key = "_silence_seconds",
                  .title = "Silence Detect: %.01f seconds|Silence Detect: %.01f secs|Silence: %.01f secs",
                  .type = nffloat,
                  .max = 20,
                  .scale = 2,
                  .value = 4,
                  .id = kSilenceId,
                  .atValue = {"Silence Detect: Off|Silence: Off", 0}});
    }
    NfRow fifo = FifoRow("_buf", fifoMin, fifoMax,
                         fifoDefaultOverride != 0 ? fifoDefaultOverride : settings_.fifoDefault, kFifoId);
    if (!isFifoStorable) {
        fifo.set = kNotKept;
        fifo.clear = NfFlag::Visible;
    }
    OnValue(*AddFifo(page, fifo));
    OnValue(*streamMode_);  // neither hears of loading when it is not kept
    if (settings_.offersPayloadTypeOverride || ReadRegistrySwitch("allow_override_sx_payload_type", 0) != 0) {
        NfRow row = TextRow("_override_payload_type", "Override Payload Type|Payload Type", kNameLength, "");
        row.id = kPayloadTypeId;
        page.Add(row);
    }
}

void CSxSendChannelNf::OnValue(CNfParameter& parameter) {
    switch (parameter.callbackId) {
        case kEnableId:
            return sender_->SetEnabled(parameter.GetValue() != 0);
        case kStreamModeId:
            return sender_->SetPacketSize(parameter.GetValue());
        case kSilenceId:
            return sender_->SetSilenceLimit(static_cast<int>(parameter.GetDisplayValue() * GetSampleRate()));
        case kFifoId:
            return sender_->SetLatency(GetFifoSamples(parameter));
        case kPayloadTypeId:
            return OverridePayloadType(parameter.GetValueText());
    }
}

// A second number is the twin's.
void CSxSendChannelNf::OverridePayloadType(const std::string& text) {
    std::vector<std::string> numbers = SplitCommaList(text);
    numbers.resize(2);
    const auto read = [](const std::string& number) {
        constexpr int kHighestType = 127;
        const int type = LeadingNumber(number).value_or(0);
        return type <= kHighestType ? type : 0;
    };
    sender_->SetPayloadType(read(numbers[0]));
    sender_->GetSocket().SetTwinPayloadType(read(numbers[1]));
}

// --- Taking ---

void CSxSendChannelNf::ApplyEdit() {
    const std::string text = NormaliseSxAddress(edit_->GetValueText(), kind);
    edit_->SetValueText(this, text);
    channel_->SetValueText(this, text);
    ApplyChannel();
    RefreshSdp();
}

void CSxSendChannelNf::ApplyChannel() {
    const CGrabSimpleMutex grab(&mutex_, "ApplyChannel");
    sender_->SetDestination(ParseSxStreamAddressPair(channel_->GetValueText(), kind));
}

std::string CSxSendChannelNf::GetSdp() {
    const SxSendStatus status = sender_->GetStatus();
    SxSdpOffer offer = describeHost_();
    offer.name = GetName();
    offer.information = title.first.GetLongestText();
    offer.identifier = key;
    offer.kind = kind;
    offer.emphasisUs = GetEmphasis();
    offer.packetSamples = status.packetSamples;
    offer.media = {{status.destination, status.interfaceIp, GetPayloadType()}};
    if (const auto twin = sender_->GetSocket().GetTwinMedia(GetPayloadType())) offer.media.push_back(*twin);
    const CGrabSimpleMutex grab(&mutex_, "GetSdp");
    if (std::exchange(lastOffer_, offer) != offer) ++sdpVersion_;
    return WriteSdp(offer, sdpVersion_);
}

// --- Audio thread ---

const int32_t* const* CSxSendChannelNf::FeedAudio(const int32_t* const* rows, int frames) {
    rows = gainAndPeak_.ProcessCopy(rows, frames);
    sender_->FeedAudio(rows, frames);
    return rows;
}

// --- Status ---

bool CSxSendChannelNf::IsClipping() {
    constexpr int32_t kFullScale = (1 << 23) - 1;
    bool isAtFullScale = false;
    for (int c = 0; c < GetChannelCount(); ++c) isAtFullScale |= gainAndPeak_.GetPeak(c, false) >= kFullScale;
    return clipping_.Update(isAtFullScale, platform::TickCount());
}

void CSxSendChannelNf::UpdateStatus() {
    sender_->Maintenance();
    const SxSendStatus status = sender_->GetStatus();
    const StatusText words = SendStatusText(status, kind, IsClipping());
    ShowStatus(words, {}, SendStatisticsLines(status, lineOptions_));
}

// --- For routing controllers ---

void CSxSendChannelNf::SetEmphasis(int microseconds) {
    CSxChBase::SetEmphasis(microseconds);
    sender_->SetEmphasis(microseconds);
}

void CSxSendChannelNf::SetDestination(const EndpointPair& destination) {
    edit_->SetValueText(this, FormatSxStreamAddressPair(destination, kind));
    ApplyEdit();
}

bool CSxSendChannelNf::SetPacketSize(int samples) {
    if (samples < kMediaSamplesPerMs || !IsValidPacketShape(samples, GetChannelCount(), StreamKindSampleBits(kind) / 8))
        return false;
    if (samples % StreamKindRateFactor(kind) != 0) return false;  // packets are paced in whole samples of the clock
    streamMode_->SetRaw(samples);
    return GetPacketSize() == samples;
}

}  // namespace aoip
