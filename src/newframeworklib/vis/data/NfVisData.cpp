#include "newframeworklib/vis/data/NfVisData.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfLocks.h"

// --- Client ----------------------------------------------------------------------------------------------------------

void CNfVisDataClient::Attach(CNfVisData* stream) {
    if (stream == stream_) return;
    if (stream_) stream_->UnregisterClient(this);
    stream_ = stream;
    record_.reset();
    if (stream_) stream_->RegisterClient(this);
}

bool CNfVisDataClient::ReadFrame(const CNfVisDataItem* item) {
    if (item->header == header_) return false;
    header_ = item->header;
    return metadata.ReplaceAll(header_, this);
}

const CNfVisDataItem* CNfVisDataClient::GetRecord(uint32_t tag, bool* isNew) {
    const int lastSequence = record_ ? record_->sequence : -1;
    if (!record_) record_.emplace();
    if (!stream_ || !stream_->FindItem(tag, *record_)) record_.reset();
    if (isNew) *isNew = record_ && record_->sequence != lastSequence;
    if (!record_) return nullptr;
    ReadFrame(&*record_);
    return &*record_;
}

// --- Stream ----------------------------------------------------------------------------------------------------------

CNfVisData::CNfVisData(const CNfVisDataConfig& config, std::string name)
    : config_(config),
      name_(std::move(name)),
      descriptor_(static_cast<size_t>(config.descriptorSize)),
      clients_(NfCallbackListLock()) {}

std::vector<uint8_t> CNfVisData::GetDescriptor() const {
    const CGrabSimpleCritSec guard(&ringLock_, "GetDescriptor");
    return descriptor_;
}

void CNfVisData::SetDescriptor(Bytes bytes) {
    const CGrabSimpleCritSec guard(&ringLock_, "SetDescriptor");
    descriptor_.assign(bytes.begin(), bytes.end());
}

std::optional<std::span<uint8_t>> CNfVisData::AllocItem(size_t dataBytes) {
    const auto room = static_cast<size_t>(config_.maxItemSize);
    if (dataBytes > room) return std::nullopt;
    if (TakeModified()) {
        std::vector<uint8_t> header = EncodeAll(room - dataBytes);
        isHeaderNew_ = isHeaderNew_ || header != header_;
        header_ = std::move(header);
    }
    if (header_.size() + dataBytes > room) return std::nullopt;
    next_.header = header_;
    next_.data.resize(dataBytes);
    return next_.data;
}

void CNfVisData::CommitItem(uint32_t tag) {
    next_.tag = tag;
    next_.sequence = ++sequence_;
    next_.metadataChanged = std::exchange(isHeaderNew_, false);
    {
        const CGrabSimpleCritSec guard(&ringLock_, "CommitItem");
        ring_.push_back(std::exchange(next_, {}));
        if (std::ssize(ring_) > std::max(config_.slotCount, 1)) {
            next_ = std::move(ring_.front());
            ring_.pop_front();
        }
    }
    const CNfVisDataItem& item = ring_.back();  // no other thread changes the ring
    clients_.ForEach([&](CNfVisDataClient* client) { client->OnItem(this, tag, &item); });
}

bool CNfVisData::FindItem(uint32_t tag, CNfVisDataItem& out) const {
    const CGrabSimpleCritSec guard(&ringLock_, "FindItem");
    if (ring_.empty()) return false;
    // Object times wrap, so only their difference counts.
    const auto isBefore = [tag](const CNfVisDataItem& item) { return static_cast<int32_t>(item.tag - tag) < 0; };
    out = *std::partition_point(ring_.begin(), ring_.end() - 1, isBefore);
    return out.tag != 0;
}

bool CNfVisData::LastItem(CNfVisDataItem& out) const {
    const CGrabSimpleCritSec guard(&ringLock_, "LastItem");
    if (!ring_.empty()) out = ring_.back();
    return !ring_.empty();
}

void CNfVisData::RegisterClient(CNfVisDataClient* client) {
    const CGrabSimpleMutex guard(&registrationLock_, "regclt");
    if (clients_.Add(client)) OnClientRegistered(client);
}

void CNfVisData::UnregisterClient(CNfVisDataClient* client) {
    const CGrabSimpleMutex guard(&registrationLock_, "urc");
    if (clients_.Remove(client)) OnClientUnregistered(client);
}
