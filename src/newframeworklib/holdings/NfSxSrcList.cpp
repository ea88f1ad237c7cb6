#include "newframeworklib/holdings/NfSxSrcList.h"

#include <algorithm>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

// The upper halves of the multicast groups whose lower half is a channel number.
constexpr uint32_t kStandardGroups = 0xEFC0, kBackfeedGroups = 0xEFC1, kSurroundGroups = 0xEFC4, kMpxGroups = 0xEFC8;

std::string ChannelText(uint32_t channel) {
    if (channel == 0 || channel == 0xFFFFFFFF) return {};
    const uint32_t groups = channel >> 16;
    const std::string number = std::to_string(channel & 0xFFFF);
    if (groups == kStandardGroups || groups == kSurroundGroups || groups == kMpxGroups) return number;
    return groups == kBackfeedGroups ? "To:" + number : FormatIpAddress(channel);
}

}  // namespace

void CNfSxSrcItem::RebuildSearchTerms() {
    numberText = ChannelText(channel);
    searchTerms = {MakeKeyText(numberText), MakeKeyText(name), MakeKeyText(device)};
}

std::string CNfSxSrcItem::GetColumnText(int column) const {
    return column == 0 ? numberText : column == 1 ? name : column == 2 ? device : std::string();
}

int CNfSxSrcList::GetCount() {
    const CGrabSimpleMutex guard(&sourceLock_, "GetCount");
    return static_cast<int>(items_.size());
}

const CNfSxSrcItem* CNfSxSrcList::GetItem(int index) {
    const CGrabSimpleMutex guard(&sourceLock_, "GetItem");
    return index >= 0 && index < GetCount() ? &items_[static_cast<size_t>(index)] : nullptr;
}

const CNfSxSrcItem* CNfSxSrcList::Find(uint32_t channel) {
    const CGrabSimpleMutex guard(&sourceLock_, "Find");
    return GetItem(FindIndexByChannel(channel, false));
}

std::vector<CNfSxSrcItem>::iterator CNfSxSrcList::PlaceOf(uint32_t channel) {
    return std::ranges::lower_bound(items_, channel, {}, &CNfSxSrcItem::channel);
}

int CNfSxSrcList::FindIndexByChannel(uint32_t channel, bool nearest) {
    const CGrabSimpleMutex guard(&sourceLock_, "FindIndexByChannel");
    const auto place = PlaceOf(channel);
    const bool isFound = place != items_.end() && (nearest || place->channel == channel);
    return isFound ? static_cast<int>(place - items_.begin()) : -1;
}

void CNfSxSrcList::Update(std::vector<CNfSxSrcItem> items) {
    const CGrabSimpleMutex guard(&sourceLock_, "Update");
    std::vector<CNfSxSrcItem> changed;
    int room = kMaxEntries - GetCount();
    for (CNfSxSrcItem& item : items) {
        item.name.resize(std::min(item.name.size(), kMaxTextBytes));
        item.device.resize(std::min(item.device.size(), kMaxTextBytes));
        const CNfSxSrcItem* const known = Find(item.channel);
        if (known ? known->name == item.name && known->device == item.device : room-- <= 0) continue;
        item.RebuildSearchTerms();
        changed.push_back(std::move(item));
    }
    if (changed.empty()) return;
    std::ranges::stable_sort(changed, {}, &CNfSxSrcItem::channel);
    Tell({.list = this, .kind = CNfSxSrcNotification::BeforeUpdate, .changed = changed});
    for (const CNfSxSrcItem& item : changed) {
        const auto place = PlaceOf(item.channel);
        if (place != items_.end() && place->channel == item.channel) {
            *place = item;
        } else {
            items_.insert(place, item);
        }
    }
    Tell({.list = this, .kind = CNfSxSrcNotification::Updated, .changed = changed});
}

void CNfSxSrcList::Remove(std::vector<uint32_t> channels) {
    const CGrabSimpleMutex guard(&sourceLock_, "Remove");
    std::erase_if(channels, [this](uint32_t channel) { return !Find(channel); });
    if (channels.empty()) return;
    std::ranges::sort(channels);
    Tell({.list = this, .kind = CNfSxSrcNotification::BeforeRemove, .removed = channels});
    std::erase_if(items_, [&](const auto& item) { return std::ranges::binary_search(channels, item.channel); });
    Tell({.list = this, .kind = CNfSxSrcNotification::Removed, .removed = channels});
}

void CNfSxSrcList::AddClient(CNfSxSrcListClient* client) {
    const CGrabSimpleMutex guard(&clientLock_, "AddClient");
    if (std::ranges::find(clients_, client) == clients_.end()) clients_.push_back(client);
}

void CNfSxSrcList::RemoveClient(CNfSxSrcListClient* client) {
    const CGrabSimpleMutex guard(&clientLock_, "RemoveClient");
    std::erase(clients_, client);
}

void CNfSxSrcList::Tell(const CNfSxSrcNotification& notification) {
    const CGrabSimpleMutex guard(&clientLock_, "Tell");
    for (CNfSxSrcListClient* const client : clients_) client->OnSxSrcListChanged(notification);
}
