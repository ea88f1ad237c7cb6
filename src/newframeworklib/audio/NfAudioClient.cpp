#include "newframeworklib/audio/NfAudioClient.h"

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/audio/NfRoutingLock.h"

CNfAudioClient::~CNfAudioClient() {
    Disconnect();
}

void CNfAudioClient::ConnectToAudioSet(CNfAudioSet* set) {
    Connect(set, nullptr);
}
void CNfAudioClient::ConnectToChannel(CNfAudioChannel* channel) {
    Connect(channel ? channel->GetSet() : nullptr, channel);
}

void CNfAudioClient::Connect(CNfAudioSet* set, CNfAudioChannel* channel) {
    const CNfRoutingGuard guard("CNfAudioClient::Connect");
    Disconnect();
    if (!set) return;
    audioSet_ = set;
    channel_ = channel;
    samples24_ = set->Is24Bit();
    const int connection = connection_;
    OnAttached();
    const bool isStillWanted = connection == connection_;
    if (isStillWanted) set->GetRoot()->Attach(this);
}

void CNfAudioClient::Disconnect() {
    const CNfRoutingGuard guard("CNfAudioClient::Disconnect");
    ++connection_;
    CNfAudioSet* const set = audioSet_;
    if (set) set->GetRoot()->Detach(this);
    audioSet_ = nullptr;
    channel_ = nullptr;
}

int CNfAudioClient::GetSourceRate() const {
    const CNfAudioChannel* channel = channel_;
    if (const CNfAudioSet* const set = audioSet_; set && !channel) channel = set->GetChannel(group, 0);
    return channel ? channel->GetRate() : 0;
}
