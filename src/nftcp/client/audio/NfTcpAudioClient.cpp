#include "nftcp/client/audio/NfTcpAudioClient.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/client/audio/NfTcpAudioRecv.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"

using SimpleComm::CPackage;

namespace {

// What a link must carry, in KiB per second.
constexpr int kLeastRateForAWish = 30, kLeastLossyRate = 51, kLeastWideLossyRate = 151, kLeastLosslessRate = 1501;
constexpr uint32_t kSettleMs = 20, kIdleMs = 1000;
constexpr int kBufferStepsPerSecond = 40, kMostBufferSteps = 400;
constexpr const char* kBufferItem = "AudioBuffer";

constexpr NfRow kAudioBufferRow = {
    .key = "audio_buffer",
    .title = "Audio Buffer: %.0f milliseconds|Audio Buffer: %.0f ms|Audio Buffer: %.0f|Buffer: %.0f",
    .curve = 71,
    .value = 8};

// Surround, composite and their like need several times the bit rate of a stereo programme.
bool IsWide(const CNfAudioSet& set) {
    return set.type >= eNfAudioSet_Quad && set.type <= eNfAudioSet_PreEmph;
}

}  // namespace

bool CNfTcpAudioClient::CNfTcpAudioClient_Set::UpdateMask() {
    uint32_t mask = 0;
    for (int i = 0; i < std::min(audioSet.GetChannelCount(), kNfTcpMaskChannels); ++i) {
        if (audioSet.GetChannel(kNfAudioGroupAll, i)->GetClientCount() > 0) mask |= 1U << i;
    }
    return std::exchange(channelMask, mask) != mask;
}

CNfTcpAudioClient::CNfTcpAudioClient(CNfTcpClient& client) : client_(client) {}

CNfTcpAudioClient::~CNfTcpAudioClient() = default;

// --- Life ------------------------------------------------------------------------------------------------------------

int CNfTcpAudioClient::ChooseFormat(int bytesPerSecond, int wish) {
    const int rate = bytesPerSecond / 1024;
    if (wish != kNfTcpNoAudio && rate >= kLeastRateForAWish) return wish;
    if (rate >= kLeastLosslessRate) return kNfTcpNicam;
    return rate >= kLeastLossyRate ? kNfTcpVorbis : kNfTcpNoAudio;
}

void CNfTcpAudioClient::OnLinkMeasured() {
    if (std::exchange(isMeasured_, true)) return;
    const CNfTcpConnectInfo& info = client_.GetConnectInfo();
    const int bytesPerSecond = info.audioEnabled ? client_.GetLinkRate() : 0;
    CNfAudioList& audioSets = *client_.GetMasterAudioList();
    receiver_ = CNfTcpAudioRecv::Create(ChooseFormat(bytesPerSecond, info.audioCodecWish), audioSets);
    if (!receiver_) return audioSets.RemoveAllSets();

    OfferSets(receiver_->GetKind(), bytesPerSecond);
    CreateAudioBuffer();
    SendOptions();
    thread_.SetPriority(serverThreadSettings.audioServerPriority);
    thread_.Start();
}

void CNfTcpAudioClient::OfferSets(int format, int bytesPerSecond) {
    const bool isLossy = format == kNfTcpVorbis;
    const bool isNarrow = isLossy && bytesPerSecond / 1024 < kLeastWideLossyRate;
    const bool isRefused = isLossy && (client_.GetProductInfo().flags & NfProduct::NoLossyMonitoring) != 0;
    const CNfAudioList& audioSets = *client_.GetMasterAudioList();
    for (int i = 0; i < audioSets.GetCount(); ++i) {
        CNfAudioSet& set = *audioSets.GetAudioSet(i);
        set.streamFormat = format;
        if (isRefused) {
            set.SetAvailable(false, kNfAudioLossyNotSupported);
        } else if (isNarrow && IsWide(set)) {
            set.SetAvailable(false, kNfAudioInsufficientBandwidth);
        } else if (!set.linkedTo) {
            sets_.emplace_back(set, thread_);
        }
    }
}

void CNfTcpAudioClient::OnLinkClosed(CNfTcpClientInterface&) {
    thread_.Stop();
    for (const CNfTcpAudioClient_Set& set : sets_) {
        if (set.channelMask != 0) receiver_->SetUsage(set.audioSet, 0);
    }
    sets_.clear();
}

void CNfTcpAudioClient::ReleaseTree() {
    if (audioBuffer_) audioBuffer_->RemoveCallback(this);
    audioBuffer_.reset();
    receiver_.reset();
    isMeasured_ = false;
}

std::string CNfTcpAudioClient::GetAudioFormat() {
    if (!receiver_) return {};
    return receiver_->GetKind() == kNfTcpNicam ? "Lossless" : "Lossy";
}

// --- The buffer time -------------------------------------------------------------------------------------------------

void CNfTcpAudioClient::CreateAudioBuffer() {
    if (CNfParameter* const master = client_.GetConnectInfo().linkedAudioBuffer) {
        audioBuffer_ = CNfParameter::ConstructLinked(nullptr, master);
    } else {
        NfRow row = kAudioBufferRow;
        const int limitSeconds = client_.GetProductInfo().monitorBufferLimit;
        row.max = std::clamp(limitSeconds, 0, kMostBufferSteps / kBufferStepsPerSecond) * kBufferStepsPerSecond;
        audioBuffer_ = NfMakeParameter(row);
    }
    audioBuffer_->AddCallback(this);
    receiver_->SetBufferTime(client_.GetAudioBufferMs());
    LoadAudioBuffer();
}

void CNfTcpAudioClient::LoadSettings(CVirtualPreset_SectionContainer& settings) {
    settings_ = settings.FindOrAddSection("NfTcpAudioClient");
    LoadAudioBuffer();
}

void CNfTcpAudioClient::LoadAudioBuffer() {
    if (!settings_ || !audioBuffer_) return;
    audioBuffer_->SetRaw(
        CVirtualPreset_item::GetInt(settings_->FindOrAddItemWith(kBufferItem, audioBuffer_->GetValue())));
}

void CNfTcpAudioClient::NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) {
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged) return;
    receiver_->SetBufferTime(client_.GetAudioBufferMs());
    if (settings_) CVirtualPreset_item::SetInt(settings_->FindOrAddItem(kBufferItem), audioBuffer_->GetValue());
}

// --- The link --------------------------------------------------------------------------------------------------------

bool CNfTcpAudioClient::HandlePackage(CNfTcpClientInterface&, const CPackage& package, bool& error,
                                      std::string& errorText) {
    if (!receiver_ || !receiver_->HandlePackage(package, errorText)) return false;
    error = !errorText.empty();
    return true;
}

void CNfTcpAudioClient::SendOptions() {
    CSerialize options;
    options.AddInt32(kNfTcpAudioFormatTag, receiver_->GetKind());
    client_.SendPackage(NfTcpPackage(eNfTcp_SetAudioOptions, options));
}

// True while listeners come and go. Their sets wait until that has settled, so that a display that connects to many
// channels causes one request.
bool CNfTcpAudioClient::SendUsage() {
    bool isSettling = false;
    std::vector<const CNfTcpAudioClient_Set*> changed;
    for (CNfTcpAudioClient_Set& set : sets_) {
        if (set.TakeChange()) {
            isSettling = true;
        } else if (set.UpdateMask()) {
            changed.push_back(&set);
        }
    }
    if (changed.empty()) return isSettling;
    CPackage package(eNfTcp_ControlAudio);
    package.AppendU16(static_cast<uint16_t>(changed.size()));
    for (const CNfTcpAudioClient_Set* const set : changed) {
        receiver_->SetUsage(set->audioSet, set->channelMask);
        package.AppendU32(static_cast<uint32_t>(set->audioSet.number));
        package.AppendU32(set->channelMask);
    }
    client_.SendPackage(std::move(package));
    return isSettling;
}

void CNfTcpAudioClient::ThreadProc(CSimpleThread& thread) {
    for (bool isSettling = true; thread.WaitForStop(isSettling ? kSettleMs : kIdleMs);) isSettling = SendUsage();
}
