#include "newframeworklib/audio/NfAudioChannel.h"

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/audio/NfRoutingLock.h"

CNfAudioChannel::CNfAudioChannel(const CStringAbbr& title, int sampleRate) : title_(title), ownRate_(sampleRate) {}

int CNfAudioChannel::GetRate() const {
    const int rate = ownRate_;
    if (rate != 0) return rate;
    return set_ ? set_->GetSampleRate() : 0;
}

void CNfAudioChannel::AddClientRef() {
    ChangeUse(1);
}
void CNfAudioChannel::DropClientRef() {
    ChangeUse(-1);
}

void CNfAudioChannel::ChangeUse(int change) {
    const CNfRoutingGuard guard("CNfAudioChannel::ChangeUse");
    if (!set_) return;
    set_->ChangeUse(this, kNfAudioGroupAll, change);
    set_->TellUseChanged(this);
}

void CNfAudioChannel::RegisterCallback(CNfAudioChannelCallback* callback) {
    const CNfRoutingGuard guard("CNfAudioChannel::RegisterCallback");
    if (std::ranges::find(callbacks_, callback) == callbacks_.end()) callbacks_.push_back(callback);
}

void CNfAudioChannel::UnregisterCallback(CNfAudioChannelCallback* callback) {
    const CNfRoutingGuard guard("CNfAudioChannel::UnregisterCallback");
    std::erase(callbacks_, callback);
}
