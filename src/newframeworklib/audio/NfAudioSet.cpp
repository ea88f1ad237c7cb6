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
    if (isFinalized_ || linkedTo || ownedDelay_) {
        NfLog(kLogError, "Audio set \"%s\" takes no more channels", key.c_str());
        return;
    }
    channel->set_ = this;
    channel->index_ = static_cast<int>(channels_.size());
    channels_.push_back(std::move(channel));
    for (auto& table : tables_) table.resize(channels_.size());
}

// --- Delivery --------------------------------------------------------------------------------------------------------

struct CNfAudioSet::Route {
    NfAudioPath path;
    bool isFirst, isSecond;  // which operations of the clients
    bool isDelayed;
};

void CNfAudioSet::ApplyDelay(const int32_t* const* buffers, int frames) {
    Deliver({.path = NfAudioPath::Arrival, .isFirst = true, .isSecond = true, .isDelayed = true}, buffers, frames);
}
void CNfAudioSet::PushSilence(int frames) {
    ApplyDelay(nullptr, frames);
}
void CNfAudioSet::DeliverArrival(const int32_t* const* buffers, int frames) {
    Deliver({.path = NfAudioPath::Arrival, .isFirst = true, .isSecond = false, .isDelayed = false}, buffers, frames);
}
void CNfAudioSet::DeliverTimed(const int32_t* const* buffers, int frames) {
    Deliver({.path = NfAudioPath::Timed, .isFirst = false, .isSecond = true, .isDelayed = false}, buffers, frames);
}

void CNfAudioSet::Deliver(const Route& route, const int32_t* const* buffers, int frames) {
    if (linkedTo) return;
    for (int done = 0; done < frames; done += kMaxBlockFrames) {
        DeliverPiece(route, buffers, done, std::min(frames - done, kMaxBlockFrames));
    }
}

void CNfAudioSet::DeliverPiece(const Route& route, const int32_t* const* buffers, int offset, int frames) {
    std::vector<const int32_t*>& table = tables_[static_cast<size_t>(route.path)];
    for (size_t i = 0; i < table.size(); ++i) {
        table[i] = buffers && buffers[i] ? buffers[i] + offset : kSilence.data();
    }
    CNfAudioDelay* const delay = route.isDelayed ? delayLines_.load(std::memory_order_acquire) : nullptr;
    if (delay) delay->Process(table, frames, delay_);

    const uint32_t thread = platform::CurrentThreadId();
    lastBlock_ = frames;
    lastTime_ = tree_ ? tree_->GetSyncedTickCount() : platform::TickCount();
    lastThread_ = thread;
    for (size_t i = 0; i < table.size(); ++i) channels_[i]->BeginBlock(route.path, table[i], frames, thread);

    for (const auto& channel : channels_) {
        const int32_t* const buffer = table[static_cast<size_t>(channel->GetIndex())];
        channel->receivers_.Deliver(route.path, [&](CNfAudioClient& client) {
            if (route.isFirst) client.OnAudioChannel(buffer, frames);
            if (route.isSecond) client.OnAudioChannel2(buffer, frames);
        });
    }
    const int count = static_cast<int>(table.size());
    receivers_.Deliver(route.path, [&](CNfAudioClient& client) {
        if (route.isFirst) client.OnAudio(table.data(), count, frames);
        if (route.isSecond) client.OnAudio2(table.data(), count, frames);
    });
    callbackReceivers_.Deliver(route.path, [&](CNfAudioSetCallback& callback) {
        callback.OnAudioBlock(this, kNfAudioGroupAll, frames, route.path);
    });
    for (const auto& channel : channels_) channel->EndBlock(route.path);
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

int CNfAudioSet::GetChannelCount(int /*group*/) const {
    return static_cast<int>(GetRoot()->channels_.size());
}
CNfAudioChannel* CNfAudioSet::GetChannel(int group, int index) const {
    if (index < 0 || index >= GetChannelCount(group)) return nullptr;
    return GetRoot()->channels_[static_cast<size_t>(index)].get();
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
    ChangeUse(channel, 1);
    (channel ? channel->receivers_ : receivers_).Add(client);
    TellUseChanged(channel);
}

void CNfAudioSet::Detach(CNfAudioClient* client) {
    if (std::erase(clients_, client) == 0) return;
    CNfAudioChannel* const channel = client->GetChannel();
    (channel ? channel->receivers_ : receivers_).Remove(client);
    ChangeUse(channel, -1);
    TellUseChanged(channel);
}

void CNfAudioSet::ChangeUse(const CNfAudioChannel* channel, int change) {
    for (const auto& own : channels_) {
        if (!channel || own.get() == channel) own->clientCount_ += change;
    }
}

void CNfAudioSet::TellUseChanged(const CNfAudioChannel* channel) {
    for (const auto& own : channels_) {
        if (channel && own.get() != channel) continue;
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
        for (const auto& channel : root->channels_) channel->ownRate_ = 0;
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
    const char* const text = reason == 1   ? "Insufficient Bandwidth"
                             : reason == 2 ? "Lossy Audio Not Supported"
                                           : "Reason Unknown";
    return std::string("Unavailable because: ") + text;
}

void CNfAudioSet::NotifyReset() {
    GetRoot()->TellClients(&CNfAudioCallback::OnReset, true);
}
