#include "nftcp/client/vis/NfTcpVisDataClient.h"

#include <algorithm>

#include "newframeworklib/wire/NfItems.h"

namespace Tag = NfTcpFrameTag;

CNfTcpVisDataClient::CNfTcpVisDataClient(const CNfTcpVisDataCommon::Description& description, int number,
                                         CNfTcpClientInterface& link)
    : CNfVisData(description.config, description.name), number_(number), link_(link) {
    SetDescriptor(description.descriptor);
}

void CNfTcpVisDataClient::OnClientRegistered(CNfVisDataClient*) {
    if (GetClientCount() == 1) link_.SendPackage(CNfTcpVisDataCommon::BuildPackage(kNfTcpSubscribe, number_));
}

void CNfTcpVisDataClient::OnClientUnregistered(CNfVisDataClient*) {
    if (GetClientCount() == 0) link_.SendPackage(CNfTcpVisDataCommon::BuildPackage(kNfTcpUnsubscribe, number_));
}

bool CNfTcpVisDataClient::HandleCommand(int command, Bytes run) {
    if (command != kNfTcpWholeFrame && command != kNfTcpNextFrame) return true;
    Frame frame;
    if (!NfForEachItem(run, [&](const CSerialize& in) { return ReadFrameItem(in, frame); })) return true;
    if (command == kNfTcpNextFrame && !ApplyChanges(frame)) return false;
    if (frame.tag == 0 || !frame.data) return true;
    if (command == kNfTcpNextFrame || (frame.metadata && ReplaceAll(*frame.metadata, nullptr))) StoreFrame(frame);
    return true;
}

bool CNfTcpVisDataClient::ReadFrameItem(const CSerialize& in, Frame& frame) {
    NfTakeItem(in, Tag::ItemTag, frame.tag);
    if (!IsBlob(in)) return true;
    if (codec_ && codec_->Decode(in.GetId(), in.GetBlob())) frame.data = codec_->DecodedData();
    if (in.GetId() == Tag::Metadata) frame.metadata = in.GetBlob();
    if (in.GetId() == Tag::ChangedMetadata) frame.changedMetadata = in.GetBlob();
    if (in.GetId() == Tag::RemovedMetadata) frame.removedMetadata = in.GetBlob();
    if (in.GetId() == Tag::Data) frame.data = in.GetBlob();
    if (in.GetId() != Tag::Codec) return true;
    frame.data.reset();  // it may lie in the codec that goes
    return ChooseCodec(in.GetBlob());
}

bool CNfTcpVisDataClient::ChooseCodec(Bytes description) {
    CNfVisDataCodecConfig config;
    if (!CNfTcpVisDataCommon::ReadCodecDescription(description, config)) return false;
    if (config.kind == codecConfig_.kind && config.options == codecConfig_.options) return true;
    codecConfig_ = config;
    codec_ = CNfTcpVisDataCodec::Create(config, *this, CNfTcpVisDataCodec::Role::Decoder);
    return true;
}

bool CNfTcpVisDataClient::ApplyChanges(const Frame& frame) {
    const Bytes removed = frame.removedMetadata.value_or(Bytes());
    if (removed.size() % 2 != 0 || !Apply(frame.changedMetadata.value_or(Bytes()))) return false;
    for (const uint16_t id : NfTcpBytesToWords(removed)) Remove(id);
    return true;
}

void CNfTcpVisDataClient::StoreFrame(const Frame& frame) {
    const auto room = AllocItem(frame.data->size());
    if (!room) return;
    std::ranges::copy(*frame.data, room->begin());
    CommitItem(frame.tag);
}
