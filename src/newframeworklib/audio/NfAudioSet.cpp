#include "newframeworklib/audio/NfAudioSet.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioDelay.h"
#include "newframeworklib/audio/NfRoutingLock.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace {

constexpr std::array<int32_t, CNfAudioSet::kMaxBlockFrames> kSilence{};

// A linked set has the samples of its source, so it has their width.
uint32_t FlagsOf(const CNfAudioSetDescription& description) {
    const uint32_t flags = description.sampleWidth == 1 ? description.flags | kNfAudio24Bit : description.flags;
    const CNfAudioSet* const source = description.linkedTo;
    return source ? (flags & ~kNfAudio24Bit) | (source->flags & kNfAudio24Bit) : flags;
}

}  // namespace

CSimpleCritSec& NfRoutingLock() {
    static CNeverDestroyed<CSimpleCritSec> lock("CNfAudioClient::mutexConnect");
    return lock.Get();
}

CNfAudioSet::CNfAudioSet(CNfObjectServer* tree, const CNfAudioSetDescription& description)
    : key(description.key),
      groupTitle(description.groupTitle),
      type(description.type),
      flags(FlagsOf(description)),
      setValue(description.setValue),
      linkedTo(description.linkedTo),
      tree_(tree),
      title_(description.title),
      sampleRate_(description.sampleRate) {}

CNfAudioSet::~CNfAudioSet() {
    const CNfRoutingGuard guard("CNfAudioSet::~CNfAudioSet");
    NfCallEach(GetRoot()->clients_, [this](CNfAudioClient* client) {
        if (linkedTo == nullptr || client->GetAudioSet() == this) client->Disconnect();
    });
}

void CNfAudioSet::AddChannel(std::unique_ptr<CNfAudioChannel> channel) {
    if (isFinalized_ || linkedTo || ownedDelay_ || std::ssize(channels_) > ownCount_) {
        NfLog(kLogError, "Audio set \"%s\" takes no more channels", key.c_str());
        return;
    }
    Append(std::move(channel));
    ++ownCount_;
}

void CNfAudioSet::AddDecodedChannel(const CStringAbbr& title) {
    Append(std::make_unique<CNfAudioChannel>(title, sampleRate_ >> GetDecodedShift()));
}

void CNfAudioSet::Append(std::unique_ptr<CNfAudioChannel> channel) {
    channel->set_ = this;
    channel->index_ = static_cast<int>(channels_.size());
    channels_.push_back(std::move(channel));
    for (auto& table : tables_) table.resize(channels_.size());
}

void CNfAudioSet::Finalize() {
    CreateDecodedChannels();
    isFinalized_ = true;
}

// --- Delivery --------------------------------------------------------------------------------------------------------

void CNfAudioSet::ApplyDelay(const int32_t* const* buffers, int frames) {
    Deliver(Feed::Live, buffers, frames);
}
void CNfAudioSet::PushSilence(int frames) {
    ApplyDelay(nullptr, frames);
}
void CNfAudioSet::DeliverArrival(const int32_t* const* buffers, int frames) {
    Deliver(Feed::Arrival, buffers, frames);
}
void CNfAudioSet::DeliverTimed(const int32_t* const* buffers, int frames) {
    Deliver(Feed::Timed, buffers, frames);
}

void CNfAudioSet::Deliver(Feed feed, const int32_t* const* buffers, int frames) {
    if (linkedTo) return;
    for (int done = 0; done < frames; done += kMaxBlockFrames) {
        DeliverPiece(feed, buffers, done, std::min(frames - done, kMaxBlockFrames));
    }
}

void CNfAudioSet::DeliverPiece(Feed feed, const int32_t* const* buffers, int offset, int frames) {
    const NfAudioPath path = feed == Feed::Timed ? NfAudioPath::Timed : NfAudioPath::Arrival;
    const bool isFirst = feed != Feed::Timed, isSecond = feed != Feed::Arrival;  // which operations of the clients

    const std::span<const int32_t*> table = tables_[static_cast<size_t>(path)];
    for (int i = 0; i < std::ssize(table); ++i) {
        table[i] = i < ownCount_ && buffers && buffers[i] ? buffers[i] + offset : kSilence.data();
    }
    CNfAudioDelay* const delay = feed == Feed::Live ? delayLines_.load(std::memory_order_acquire) : nullptr;
    if (delay) delay->Process(table.first(ownCount_), frames, delay_);
    const int decodedFrames = std::ssize(table) > ownCount_ ? ProvideDecoded(feed, table, frames) : 0;
    const auto framesOf = [&](int channel) { return channel < ownCount_ ? frames : decodedFrames; };

    const uint32_t thread = platform::CurrentThreadId();
    lastBlock_ = frames;
    lastTime_ = tree_ ? tree_->GetSyncedTickCount() : platform::TickCount();
    lastThread_ = thread;
    for (int i = 0; i < std::ssize(table); ++i) channels_[i]->BeginBlock(path, table[i], framesOf(i), thread);

    for (int i = 0; i < std::ssize(table); ++i) {
        channels_[i]->receivers_.Deliver(path, [&](CNfAudioClient& client) {
            if (isFirst) client.OnAudioChannel(table[i], framesOf(i));
            if (isSecond) client.OnAudioChannel2(table[i], framesOf(i));
        });
    }
    receivers_.Deliver(path, [&](CNfAudioClient& client) {
        const auto [first, count] = GetRange(client.connectedGroup_);
        if (isFirst) client.OnAudio(table.data() + first, count, framesOf(first));
        if (isSecond) client.OnAudio2(table.data() + first, count, framesOf(first));
    });
    callbackReceivers_.Deliver(
        path, [&](CNfAudioSetCallback& callback) { callback.OnAudioBlock(this, kNfAudioGroupAll, frames, path); });
    for (const auto& channel : channels_) channel->EndBlock(path);
}

// --- What audio threads may ask --------------------------------------------------------------------------------------

const CNfAudioSet* CNfAudioSet::GetRoot() const {
    const CNfAudioSet* set = this;
    while (set->linkedTo) set = set->linkedTo;
    return set;
}
CNfAudioSet* CNfAudioSet::GetRoot() {
    CNfAudioSet* set = this;
    while (set->linkedTo) set = set->linkedTo;
    return set;
}

CNfAudioSet::ChannelRange CNfAudioSet::GetRange(int group) const {
    const int all = static_cast<int>(channels_.size());
    if (group == kNfAudioGroupListening && all > ownCount_) return {ownCount_, all - ownCount_};
    return {0, group == kNfAudioGroupAnalysis && type == eNfAudioSet_MPX ? all : ownCount_};
}

int CNfAudioSet::GetChannelCount(int group) const {
    return GetRoot()->GetRange(group).count;
}
CNfAudioChannel* CNfAudioSet::GetChannel(int group, int index) const {
    const auto [first, count] = GetRoot()->GetRange(group);
    return index >= 0 && index < count ? GetRoot()->channels_[first + index].get() : nullptr;
}

bool CNfAudioSet::IsInUse() const {
    return std::ranges::any_of(GetRoot()->channels_, [](const auto& channel) { return channel->GetClientCount() > 0; });
}

bool CNfAudioSet::LookupStreamMapping(int id, int* value) const {
    const auto found = GetRoot()->metadata_.Find(id);
    if (found) *value = *found;
    return found.has_value();
}

// --- Clients and callbacks -------------------------------------------------------------------------------------------

void CNfAudioSet::Attach(CNfAudioClient* client) {
    CNfAudioChannel* const channel = client->GetChannel();
    clients_.push_back(client);
    client->connectedGroup_ = client->group;
    ChangeUse(channel, client->connectedGroup_, 1);
    (channel ? channel->receivers_ : receivers_).Add(client);
    TellUseChanged(channel);
}

void CNfAudioSet::Detach(CNfAudioClient* client) {
    if (std::erase(clients_, client) == 0) return;
    CNfAudioChannel* const channel = client->GetChannel();
    (channel ? channel->receivers_ : receivers_).Remove(client);
    ChangeUse(channel, client->connectedGroup_, -1);
    TellUseChanged(channel);
}

// Whoever takes the whole set or a decoded channel needs all own channels.
bool CNfAudioSet::Needs(const CNfAudioChannel* user, const CNfAudioChannel& channel) const {
    const bool needsAll = !user || user->GetIndex() >= ownCount_;
    return user == &channel || (needsAll && channel.GetIndex() < ownCount_);
}

void CNfAudioSet::ChangeUse(const CNfAudioChannel* channel, int group, int change) {
    for (const auto& own : channels_) {
        if (Needs(channel, *own)) own->clientCount_ += change;
    }
    const bool isDecodedGroup =
        group == kNfAudioGroupListening || (group == kNfAudioGroupAnalysis && type == eNfAudioSet_MPX);
    if (channel ? channel->GetIndex() >= ownCount_ : isDecodedGroup) decodedListeners_ += change;
}

void CNfAudioSet::TellUseChanged(const CNfAudioChannel* channel) {
    for (const auto& own : channels_) {
        if (!Needs(channel, *own)) continue;
        NfCallEach(own->callbacks_, [&](CNfAudioChannelCallback* callback) { callback->OnClientsChanged(own.get()); });
    }
    NfCallEach(callbacks_, [this](CNfAudioSetCallback* callback) { callback->OnClientsChanged(this); });
}

void CNfAudioSet::ForgetCallbacks() {
    callbacks_.clear();
    for (const auto& channel : channels_) channel->callbacks_.clear();
}

void CNfAudioSet::RegisterCallback(CNfAudioSetCallback* callback) {
    const CNfRoutingGuard guard("CNfAudioSet::RegisterCallback");
    CNfAudioSet* const root = GetRoot();
    if (std::ranges::find(root->callbacks_, callback) != root->callbacks_.end()) return;
    root->callbacks_.push_back(callback);
    root->callbackReceivers_.Add(callback);
}

void CNfAudioSet::UnregisterCallback(CNfAudioSetCallback* callback) {
    const CNfRoutingGuard guard("CNfAudioSet::UnregisterCallback");
    CNfAudioSet* const root = GetRoot();
    std::erase(root->callbacks_, callback);
    root->callbackReceivers_.Remove(callback);
}

void CNfAudioSet::TellClients(void (CNfAudioCallback::*notice)(), bool linkedToo) {
    const CNfRoutingGuard guard("CNfAudioSet::TellClients");
    NfCallEach(GetRoot()->clients_, [&](CNfAudioClient* client) {
        if (linkedToo || client->GetAudioSet() == this) (client->*notice)();
    });
}

// --- Changes ---------------------------------------------------------------------------------------------------------

CNfTitle CNfAudioSet::GetTitle() const {
    const CNfRoutingGuard guard("CNfAudioSet::GetTitle");
    return title_;
}

void CNfAudioSet::SetTitle(const CNfTitle& title) {
    {
        const CNfRoutingGuard guard("CNfAudioSet::SetTitle");
        CNfTitle next = title;
        if (next.first.Identifier.empty()) next.first.Identifier = title_.first.Identifier;  // settings name it by that
        if (next == title_) return;
        title_ = next;
        TellClients(&CNfAudioCallback::OnTitleChanged, false);
    }
    if (tree_) tree_->OnAudioSetTitleChanged(this);
}

void CNfAudioSet::SetSampleRate(int hz) {
    CNfAudioSet* const root = GetRoot();
    {
        const CNfRoutingGuard guard("CNfAudioSet::SetSampleRate");
        if (root->sampleRate_ == hz) return;
        root->sampleRate_ = hz;
        for (const auto& channel : root->channels_) {
            channel->ownRate_ = channel->GetIndex() < root->ownCount_ ? 0 : hz >> root->GetDecodedShift();
        }
        root->TellClients(&CNfAudioCallback::OnSourceChanged, true);
    }
    if (tree_) tree_->OnAudioSetStatusChanged(root);
}

void CNfAudioSet::SetDelay(int frames) {
    const CNfRoutingGuard guard("CNfAudioSet::SetDelay");
    if (linkedTo) return;
    if (tree_ && tree_->IsMirror()) {  // its audio arrives with the delay in it
        delay_ = std::max(frames, 0);
        return;
    }
    if (!ownedDelay_) {
        if (frames <= 0) return;
        ownedDelay_ =
            std::make_unique<CNfAudioDelay>(GetChannelCount(), kMaxDelaySeconds * sampleRate_, kMaxBlockFrames);
    }
    delay_ = std::clamp(frames, 0, ownedDelay_->GetMaxDelay());
    delayLines_.store(ownedDelay_.get(), std::memory_order_release);
}

void CNfAudioSet::SetMetadata(int id, int value) {
    CNfAudioSet* const root = GetRoot();
    if (root->metadata_.Set(id, value) && tree_) tree_->OnAudioSetMetadataChanged(root);
}
void CNfAudioSet::RemoveMetadata(int id) {
    CNfAudioSet* const root = GetRoot();
    if (root->metadata_.Remove(id) && tree_) tree_->OnAudioSetMetadataChanged(root);
}
void CNfAudioSet::ReplaceMetadata(const std::vector<CNfAudioMetadata>& list) {
    CNfAudioSet* const root = GetRoot();
    if (root->metadata_.Replace(list) && tree_) tree_->OnAudioSetMetadataChanged(root);
}
std::vector<CNfAudioMetadata> CNfAudioSet::GetMetadata() const {
    return GetRoot()->metadata_.GetAll();
}

void CNfAudioSet::SetAvailable(bool available, int reason) {
    unavailableReason_ = reason;
    available_ = available;
}

std::string CNfAudioSet::UnavailableText() const {
    const int reason = unavailableReason_;
    const char* const text = reason == kNfAudioInsufficientBandwidth ? "Insufficient Bandwidth"
                             : reason == kNfAudioLossyNotSupported   ? "Lossy Audio Not Supported"
                                                                     : "Reason Unknown";
    return std::string("Unavailable because: ") + text;
}

void CNfAudioSet::NotifyReset() {
    GetRoot()->TellClients(&CNfAudioCallback::OnReset, true);
}
