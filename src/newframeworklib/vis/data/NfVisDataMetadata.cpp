#include "newframeworklib/vis/data/NfVisDataMetadata.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <optional>
#include <utility>

#include "newframeworklib/wire/NfMeterForm.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"

namespace {

using Bytes = CNfVisDataMetadataMgr::Bytes;
using Items = std::vector<CNfMeterDataItem>;

constexpr uint16_t kFirstTextId = 0xF000;
constexpr size_t kMaxValueBytes = std::numeric_limits<uint16_t>::max();

// 0: the length comes with the value.
size_t GetFixedSize(uint16_t id) {
    constexpr size_t kSizes[] = {2, 4, 8, 0};
    return kSizes[id >> 14];
}

std::optional<CNfMeterDataItem> MakeItem(uint16_t id, Bytes value) {
    CNfMeterDataItem item;
    item.kind = id;
    const bool isSound = id < kNfMeterFirstWithExt ? NfTakeRaw(value, item.value) : NfReadExtension(value, item);
    return isSound ? std::optional(item) : std::nullopt;
}

std::optional<Items> Decode(Bytes encoding) {
    Items items;
    for (uint16_t id = 0; NfTakeRaw(encoding, id);) {
        auto size = static_cast<uint16_t>(GetFixedSize(id));
        if ((size == 0 && !NfTakeRaw(encoding, size)) || encoding.size() < size) return std::nullopt;
        const std::optional<CNfMeterDataItem> item = MakeItem(id, encoding.first(size));
        if (!item) return std::nullopt;
        items.push_back(*item);
        encoding = encoding.subspan(size);
    }
    return encoding.empty() ? std::optional(std::move(items)) : std::nullopt;
}

void WriteItem(CSerialize& out, const CNfMeterDataItem& item) {
    CSerialize value;
    if (item.GetExt()) {
        NfAppendExtension(value, *item.GetExt());
    } else {
        NfAppendRaw(value, item.value);
    }
    const Bytes bytes = value.GetWritten();
    out.Clear();
    NfAppendRaw(out, item.kind);
    if (GetFixedSize(item.kind) == 0) NfAppendRaw(out, static_cast<uint16_t>(bytes.size()));
    out.AppendBytes(bytes.data(), static_cast<int>(bytes.size()));
}

template <class List>
auto FindPlace(List& items, uint16_t id) {
    return std::ranges::lower_bound(items, id, {}, &CNfMeterDataItem::kind);
}

}  // namespace

bool CNfVisDataMetadataMgr::Set(uint16_t id, int64_t value) {
    CSerialize bytes;
    NfAppendRaw(bytes, static_cast<uint32_t>(value), static_cast<uint32_t>(value >> 32));
    return GetFixedSize(id) > 0 && SetEncoded(id, bytes.GetWritten().first(GetFixedSize(id)));
}

bool CNfVisDataMetadataMgr::SetFloat(uint16_t id, float value) {
    return GetFixedSize(id) == sizeof value && Set(id, std::bit_cast<uint32_t>(value));
}

bool CNfVisDataMetadataMgr::SetString(uint16_t id, const CStringAbbr& text) {
    CSerialize form;
    NfWrite(form, text);
    return id >= kFirstTextId && SetEncoded(id, form.GetWritten());
}

bool CNfVisDataMetadataMgr::SetBytes(uint16_t id, Bytes bytes) {
    return GetFixedSize(id) == 0 && id < kFirstTextId && SetEncoded(id, bytes);
}

bool CNfVisDataMetadataMgr::SetEncoded(uint16_t id, Bytes value) {
    const std::optional<CNfMeterDataItem> item = MakeItem(id, value);
    return item && value.size() <= kMaxValueBytes && Store(*item);
}

bool CNfVisDataMetadataMgr::Store(const CNfMeterDataItem& item) {
    const CGrabSimpleCritSec guard(&lock_, "Store");
    auto place = FindPlace(items_, item.kind);
    if (place == items_.end() || place->kind != item.kind) {
        place = items_.insert(place, item);
    } else if (item.GetExt() ? item.GetExt()->Equals(*place->GetExt()) : item.value == place->value) {
        return false;
    }
    *place = item;
    place->changed = isModified_ = true;
    return true;
}

bool CNfVisDataMetadataMgr::Remove(uint16_t id) {
    const CGrabSimpleCritSec guard(&lock_, "Remove");
    if (!Find(id)) return false;
    items_.erase(FindPlace(items_, id));
    isModified_ = true;
    return true;
}

const CNfMeterDataItem* CNfVisDataMetadataMgr::Find(uint16_t id) const {
    const auto place = FindPlace(items_, id);
    return place != items_.end() && place->kind == id ? &*place : nullptr;
}

float CNfVisDataMetadataMgr::GetFloat(uint16_t id) const {
    const CGrabSimpleCritSec guard(&lock_, "GetFloat");
    const CNfMeterDataItem* const item = Find(id);
    const auto* const word = item ? dynamic_cast<const CNfMeterDataItemExt_DWORD*>(item->GetExt()) : nullptr;
    return word ? std::bit_cast<float>(word->value) : 0.0F;
}

const CNfMeterDataItem* CNfVisDataMetadataMgr::GetItem(int i) const {
    return i >= 0 && i < GetCount() ? &items_[static_cast<size_t>(i)] : nullptr;
}

void CNfVisDataMetadataMgr::ClearChanged() {
    const CGrabSimpleCritSec guard(&lock_, "ClearChanged");
    for (CNfMeterDataItem& item : items_) item.changed = false;
}

bool CNfVisDataMetadataMgr::TakeModified() {
    const CGrabSimpleCritSec guard(&lock_, "TakeModified");
    return std::exchange(isModified_, false);
}

std::vector<uint8_t> CNfVisDataMetadataMgr::EncodeAll(size_t limit) const {
    return Encode(limit, false);
}

std::vector<uint8_t> CNfVisDataMetadataMgr::EncodeChanged() const {
    return Encode(std::numeric_limits<size_t>::max(), true);
}

std::vector<uint8_t> CNfVisDataMetadataMgr::Encode(size_t limit, bool changedOnly) const {
    const CGrabSimpleCritSec guard(&lock_, "Encode");
    std::vector<uint8_t> encoding;
    CSerialize one;
    for (const CNfMeterDataItem& item : items_) {
        if (changedOnly && !item.changed) continue;
        WriteItem(one, item);
        const Bytes bytes = one.GetWritten();
        if (encoding.size() + bytes.size() <= limit) encoding.insert(encoding.end(), bytes.begin(), bytes.end());
    }
    return encoding;
}

bool CNfVisDataMetadataMgr::Apply(Bytes encoding) {
    const std::optional<Items> items = Decode(encoding);
    if (!items) return false;
    const CGrabSimpleCritSec guard(&lock_, "Apply");
    for (const CNfMeterDataItem& item : *items) Store(item);
    return true;
}

bool CNfVisDataMetadataMgr::ReplaceAll(Bytes encoding, CNfVisDataMetadataMgr_Callback* callback) {
    std::optional<Items> items = Decode(encoding);
    if (!items) return false;
    std::ranges::stable_sort(*items, {}, &CNfMeterDataItem::kind);
    const CGrabSimpleCritSec guard(&lock_, "ReplaceAll");
    std::erase_if(items_, [&](const CNfMeterDataItem& old) {
        if (std::ranges::binary_search(*items, old.kind, {}, &CNfMeterDataItem::kind)) return false;
        if (callback) callback->OnItemRemoved(old.kind);
        isModified_ = true;
        return true;
    });
    for (const CNfMeterDataItem& item : *items) Store(item);
    return true;
}
