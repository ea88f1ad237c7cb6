#include "tamberlink2/kwl/KWLhostConn.h"

#include <utility>

#include "tamberlink2/kwl/KWLhost.h"

namespace tamberlink2 {
namespace {

constexpr int kFifoBytes = 0x200000;
constexpr int kMaxQueuedPackages = 64;
constexpr uint32_t kFullFifoWaitMs = 100;

}  // namespace

CKWLhostConn::CKWLhostConn(std::unique_ptr<SimpleComm::CClient> client, CKWLhost& host)
    : CClientThread(std::move(client)), host_(host) {}

bool CKWLhostConn::OnConnected() {
    GetClient()->SetNagle(false);  // the sender paces itself by our reports
    CKWLaudio::Connection& connection = *this;
    audio_ = std::make_unique<CKWLaudio>(connection, host_.GetDescription(), kFifoBytes);
    host_.AddConnection(*audio_);
    return true;
}

void CKWLhostConn::OnDisconnected() {
    if (audio_) host_.RemoveConnection(*audio_);
    audio_.reset();
}

bool CKWLhostConn::HandlePackage(SimpleComm::CPackage& package) {
    const std::span<const uint8_t> payload = package.GetPayload();
    switch (package.type) {
        case kKwlAudio:
            audio_->OnAudio(payload);
            break;
        case kKwlName:
            audio_->OnName(payload);
            break;
        case kKwlMultichannelBlock:
            audio_->OnMultichannelBlock(payload);
            break;
        case kKwlControl:
            if (const auto control = KwlControl::Read(payload)) audio_->HandleControl(*control);
            break;
        case kKwlDescriptionRequest:
            Describe();
            break;
        default:  // of a newer type
            break;
    }
    return true;
}

void CKWLhostConn::Describe() {
    const KwlDescription& description = host_.GetDescription();
    Answer(description.ToPackage());
    for (const auto& [direction, count] : {std::pair{KwlChannelDescription::kInput, description.inputChannels},
                                           std::pair{KwlChannelDescription::kOutput, description.outputChannels}}) {
        for (int i = 0; i < count; ++i) {
            KwlChannelDescription channel{i, direction};
            host_.DescribeChannel(channel);
            Answer(channel.ToPackage());
        }
    }
    Answer(KwlControl{KwlControl::kCommand, KwlControl::kEndOfDescription}.ToPackage());
}

void CKWLhostConn::Answer(SimpleComm::CPackage message) {
    while (GetQueuedPackages() >= kMaxQueuedPackages) {
        if (!GetReceiveThread().WaitForStop(1)) return;
    }
    sendPackage(std::move(message));
}

void CKWLhostConn::Report(SimpleComm::CPackage message) {
    if (GetQueuedPackages() < kMaxQueuedPackages) sendPackage(std::move(message));
}

bool CKWLhostConn::WaitForRoom() {
    return GetReceiveThread().WaitForStop(kFullFifoWaitMs);
}

}  // namespace tamberlink2
