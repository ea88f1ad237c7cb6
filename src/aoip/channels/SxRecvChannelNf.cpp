#include "aoip/channels/SxRecvChannelNf.h"

#include <cmath>
#include <utility>

#include "aoip/wire/Sdp.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace aoip {

namespace {

constexpr int kShortestFifo = 20, kLongestFifo = 80;  // raw; 4 and 256 ms
constexpr char kErrorPrefix[] = "Error: ";

}  // namespace

void CSxRecvChannelNf::Init(const SxRecvChannelSettings& settings, platform::CEvent& readEvent) {
    settings_ = settings;
    InitBase(settings);
    receiver_.Setup({.name = GetLogName(),
                     .kind = kind,
                     .engineRate = GetSampleRate(),
                     .readEvent = &readEvent,
                     .makeSocket = settings.makeSocket});
    if (requiresClockSync) receiver_.SetResampler(false);
    sources_ = settings.tree->GetSxSrcList(std::min<int>(kind, CNfSxSrcList::Mpx));
    sources_->AddClient(this);
}

void CSxRecvChannelNf::Stop() {
    receiver_.Shutdown();
    if (sources_) sources_->RemoveClient(this);
    upload_.Detach();
}

// --- Page ---

void CSxRecvChannelNf::CreateControls() {
    const CChannelPage page = OpenPage();
    std::unique_ptr<CNfParameter> group = CNfParameter::Create(this);
    group->InitAsReadOnlyInt((key + "_cur_recv_ip").c_str());
    receivedGroup_ = page.Add(std::move(group));
    sourceName_ = page.Add(LabelRow("_ch_sourcename", "sx_status"));
    const RecvLineOptions options{kind, 0, isCompactLoss, isCompactMargins};
    CreateStatistics(page, RecvStatisticsLines(receiver_.GetStatus(), options).size());

    CreateChannelEdit(page, kNfEditLongNumbers, kLongestSdpField);
    CreatePicker(page);
    upload_.Init(page, key + keySuffix, [this](const std::string& text) { edit_->SetValueText(this, text); });
    CreateTake(page);
    page.Add({.key = "_ignore_rtp_timestamps",
              .title = "Ignore RTP Timestamps|Ignore Timestamps|Ignore T/S|Ign T/S",
              .control = nftoggle,
              .max = 1,
              .clear = offersIgnoreTimestamps ? CNfFlagSet() : NfFlag::Visible,
              .id = kIgnoreTimestampsId});
    if (hasDummyLabel) page.Add(LabelRow("_dummy", "sx_recv_channel"));
    name_ = page.Add(TextRow("_name_edit", "Destination Name|Dst Name", kNameLength, "sx_recv_name"));
    CreateBufferControls(page);
    presets_.Declare(page, presets,
                     {kind, edit_, [this](const std::string& text) { Offer(text); },
                      [this](Endpoint endpoint) { return FindAdvertised(endpoint); }});
    CreateGainParameter(page);
    if (declareExtras) declareExtras(page);
}

// A remote GUI that knows the list of sources shows a button for it in this label's place.
void CSxRecvChannelNf::CreatePicker(const CChannelPage& page) {
    std::unique_ptr<CNfParameter> picker = page.Make(LabelRow(
        "", "sx_recv_channel",
        "Update Farview to use the Channel List.|Update Farview for Channel List.|Update Farview.|Upd Farview."));
    picker->key = "sxchpicker_" + key;
    picker->optionText = "id=\"" + key + "\"";
    if (GetChannelCount() != 2) AppendFormat(picker->optionText, " nc=%i type=%i", GetChannelCount(), kind);
    page.Add(std::move(picker));
}

void CSxRecvChannelNf::CreateBufferControls(const CChannelPage& page) {
    page.Add({.key = settings_.packetBufferKeySuffix,
              .title = "Packet Buffers: %.0f|Packet Bufs: %.0f|Pkt Bufs: %.0f",
              .min = settings_.fewestPacketBuffers,
              .max = settings_.maxPacketBuffers,
              .value = std::max(settings_.packetBuffers, settings_.fewestPacketBuffers),
              .clear = settings_.showsPacketBuffers ? CNfFlagSet() : NfFlag::Visible,
              .id = kPacketBuffersId});
    fifo_ = AddFifo(page, FifoRow("_fifo_buf", kShortestFifo, kLongestFifo, settings_.fifoDefault, kFifoId));
    if (requiresClockSync) {
        page.Add(LabelRow("_enable_resampler", "", "Clock Sync Required|Clock Sync Req'd|Sync Req'd"));
    } else if (offersRateConversion) {
        page.Add({.key = "_enable_resampler",
                  .title = "Sample Rate Conversion|S/R Conversion|S/R Conv|SRC",
                  .control = nftoggle,
                  .max = 1,
                  .value = 1,
                  .id = kResamplerId});
    }
}

void CSxRecvChannelNf::OnValue(CNfParameter& parameter) {
    switch (parameter.callbackId) {
        case kIgnoreTimestampsId:
            return receiver_.SetIgnoreRtpTimestamps(parameter.GetValue() != 0);
        case kPacketBuffersId:
            return receiver_.SetPacketBuffers(parameter.GetValue());
        case kFifoId:
            return receiver_.SetFifoBuffer(GetFifoSamples(parameter));
        case kResamplerId:
            return receiver_.SetResampler(parameter.GetValue() != 0);
    }
}

// --- Taking ---

std::string CSxRecvChannelNf::NormalisePayload(const std::string& payload) const {
    if (!payload.starts_with("v=0")) return CSxChNfBase::NormalisePayload(payload);
    std::string sdp = payload;
    if (sdp.starts_with("v=0\\n")) SearchReplace(sdp, "\\n", "\n");  // from a script, in one line
    return sdp;
}

void CSxRecvChannelNf::ApplyEdit() {
    std::string text = edit_->GetValueText();
    if (text.starts_with(kErrorPrefix)) return;  // it stays until the operator types anew
    std::string error;
    if (text.starts_with("v=") || text.starts_with(kSdpPrefix)) {
        CSxSDP_Parse parser;
        SxSdpInfo sdp;
        if (!parser.Parse(text, sdp, false)) error = parser.GetErrorText();
        if (!parser.IsSdp()) error = "Incomplete SDP";
        text = error.empty() ? sdp.JoinLines() : "";
    } else {
        CutAtLineEnd(text);
        text = NormaliseSxAddress(text, kind);
    }
    if (!error.empty()) CSxLog().Log(kLogWarning, "%s SDP refused: %s", GetLogName().c_str(), error.c_str());
    edit_->SetValueText(this, error.empty() ? UnfoldSdp(text) : kErrorPrefix + error);
    {
        const CGrabSimpleMutex grab(&mutex_, "ApplyEdit");
        sdpError_ = error;
    }
    channel_->SetValueText(this, text);
    ApplyChannel();
}

void CSxRecvChannelNf::ApplyChannel() {
    const CGrabSimpleMutex grab(&mutex_, "ApplyChannel");
    const std::string text = channel_->GetValueText();
    SxSdpInfo info;
    if (!text.starts_with(kSdpPrefix)) {
        const EndpointPair pair = ParseSxStreamAddressPair(text, kind);
        info.stream = {{.group = pair.ip, .port = pair.port}, {.group = pair.twin.ip, .port = pair.twin.port}};
    } else if (!CSxSDP_Parse().Parse(text, info, true)) {
        info = {};
    }
    sdpName_ = info.sessionName;
    sdpEmphasisUs_ = info.emphasisUs;
    receiver_.SetStream(info.stream);
}

// --- Audio thread ---

bool CSxRecvChannelNf::GetAudio(int32_t* const* rows, bool keep, int frames) {
    const bool isReceiving = receiver_.ReadAudio(rows, keep, frames);
    if (isReceiving || !keep) gainAndPeak_.ProcessInPlace(rows, frames);
    return isReceiving;
}

// --- Status ---

void CSxRecvChannelNf::OnSxSrcListChanged(const CNfSxSrcNotification& /*notification*/) {
    haveSourcesChanged_ = true;
}

SxSource CSxRecvChannelNf::FindAdvertised(Endpoint endpoint) const {
    const CGrabSimpleMutex grab(sources_->GetLock(), "FindAdvertised");
    const CNfSxSrcItem* const item = HasDefaultPort(endpoint) ? sources_->Find(endpoint.ip) : nullptr;
    return item ? SxSource{item->name, item->device} : SxSource{};
}

SxSource CSxRecvChannelNf::GetSource() const {
    if (const CGrabSimpleMutex grab(&mutex_, "GetSource"); !sdpName_.empty()) return {sdpName_, "", true};
    return FindAdvertised(receiver_.GetStream().GetEndpoint());
}

std::string CSxRecvChannelNf::GetAddressText() const {
    return FormatSxStreamAddress(receiver_.GetStream().GetEndpoint(), kind);
}

std::string CSxRecvChannelNf::GetSourceText(bool isLongForm) const {
    return SourceText(GetAddressText(), GetSource(), isLongForm);
}

void CSxRecvChannelNf::UpdateStatus() {
    const SxRecvStatus status = receiver_.GetStatus();
    std::string sdpError;
    {
        const CGrabSimpleMutex grab(&mutex_, "UpdateStatus");
        lastStatus_ = status;
        sdpError = sdpError_;
    }
    const SxSource source = GetSource();
    const StatusText words =
        sdpError.empty()
            ? RecvStatusText(status, kind)
            : StatusText{Variants({"SDP refused: %s", "%s", "SDP refused"}, sdpError.c_str()), colour::kFault};
    const bool showsSource = GetRecvState(status) == RecvState::Good && !source.name.empty();
    ShowStatus(words, showsSource ? SummaryWithSource(GetShortTitle(), GetAddressText(), source) : CStringAbbr(),
               RecvStatisticsLines(status, {kind, GetEmphasis(), isCompactLoss, isCompactMargins}));
    Show(*sourceName_, {SourceNameTitle(source)});
    receivedGroup_->SetValue(this, status.isReceiving ? static_cast<int32_t>(status.address.group) : 0);

    const bool hasDisplayChanged = std::exchange(showedNumbers_, GetChannelNumberOption()) != GetChannelNumberOption();
    if (haveSourcesChanged_.exchange(false) || hasDisplayChanged) presets_.RefreshTitles();
}

// --- For routing controllers ---

int CSxRecvChannelNf::GetPayloadType() const {
    constexpr int kOfEveryInput = 73;
    return kOfEveryInput;
}

int CSxRecvChannelNf::GetEmphasis() const {
    const CGrabSimpleMutex grab(&mutex_, "GetEmphasis");
    if (sdpEmphasisUs_ != 0 || !IsMpxStreamKind(kind)) return sdpEmphasisUs_;
    const int type = lastStatus_.address.payloadType;
    return IsMpxPayloadType(type) ? DescribeMpxPayload(type).emphasisUs : 0;
}

bool CSxRecvChannelNf::SetFifoBufferMs(float ms) {
    const double raw = std::round(10 * std::log2(ms));
    if (!(raw >= kShortestFifo && raw <= kLongestFifo)) return false;
    fifo_->SetRaw(static_cast<int>(raw));
    return true;
}

void CSxRecvChannelNf::TakeStreamAddress(const SxStreamAddress& address) {
    edit_->SetValueText(this, FormatSxStreamAddress(address.GetEndpoint(), kind));
    ApplyEdit();
}

bool CSxRecvChannelNf::GetLastStatus(SxRecvStatus& status) const {
    const CGrabSimpleMutex grab(&mutex_, "GetLastStatus");
    status = lastStatus_;
    return true;
}

}  // namespace aoip
