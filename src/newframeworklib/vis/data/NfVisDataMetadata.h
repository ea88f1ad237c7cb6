#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "newframeworklib/vis/meters/NfMeterData.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfVisDataMetadataMgr_Callback {
public:
    virtual ~CNfVisDataMetadataMgr_Callback() = default;
    virtual void OnItemRemoved(uint16_t /*id*/) {}
};

// What goes with the frames of a data stream: a few items in the order of their ids. The id tells the form of a value:
//
//     from 0x0000  16 bits         from 0x8000  64 bits     from 0xF000  a text
//     from 0x4000  32 bits         from 0xC000  bytes
//
// Any thread may change it. Whoever keeps a pointer to an item, or changes several at once, does so inside an update.
class CNfVisDataMetadataMgr {
public:
    using Bytes = std::span<const uint8_t>;

    virtual ~CNfVisDataMetadataMgr() = default;

    void BeginUpdate() { lock_.Lock("BeginUpdate"); }  // they nest
    void EndUpdate() { lock_.Unlock(); }

    bool Remove(uint16_t id);                         // false when it was not there
    const CNfMeterDataItem* Find(uint16_t id) const;  // the id is the item's kind
    float GetFloat(uint16_t id) const;                // 0 when it is missing
    int GetCount() const { return static_cast<int>(items_.size()); }
    const CNfMeterDataItem* GetItem(int i) const;  // null out of range
    void ClearChanged();

    // The compact encoding: for each item its id and its value, bytes and texts after their length.
    std::vector<uint8_t> EncodeAll(size_t limit) const;  // items that do not fit are left out
    std::vector<uint8_t> EncodeChanged() const;
    // Items that differ are marked as changed. Damaged bytes give false and change nothing.
    [[nodiscard]] bool Apply(Bytes encoding);
    [[nodiscard]] bool ReplaceAll(Bytes encoding, CNfVisDataMetadataMgr_Callback* callback);  // and removes the others

    // --- Idle: no program switches these on ---
    // Each is true when it changed something; a value that the id cannot have changes nothing.
    bool Set(uint16_t id, int64_t value);
    bool SetFloat(uint16_t id, float value);
    bool SetString(uint16_t id, const CStringAbbr& text);
    bool SetBytes(uint16_t id, Bytes bytes);

protected:
    bool TakeModified();  // anything was set or removed since the last call

private:
    bool SetEncoded(uint16_t id, Bytes value);
    bool Store(const CNfMeterDataItem& item);
    std::vector<uint8_t> Encode(size_t limit, bool changedOnly) const;

    mutable CSimpleCritSec lock_{"CNfVisDataMetadataMgr::mutex"};
    std::vector<CNfMeterDataItem> items_;
    bool isModified_ = false;
};
