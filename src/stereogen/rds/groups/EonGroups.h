#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string_view>

#include "stereogen/rds/groups/RdsGroupGenerator.h"

// One alternative frequency item of another network: a group 14A variant (4 list, 5 to 9 mapped frequencies) and the
// two codes that it carries.
struct EonAfItem {
    uint8_t variant = 0;
    uint8_t first = 0;
    uint8_t second = 0;
    uint8_t unused = 0;
    bool operator==(const EonAfItem&) const = default;
};

// Another network as it is announced. Any thread writes it, the encoder reads it.
struct EonEntry {
    static constexpr int kAfItems = 512;

    CNfShared<int> pi = -1;      // in use when above 0
    CNfShared<uint64_t> ps = 0;  // eight characters, the first in the highest byte; 0 when empty
    CNfShared<bool> tp = false;
    CNfShared<bool> ta = false;
    CNfShared<int> pty = -1;
    CNfShared<int> pin = -1;
    CNfShared<int> linkage = 0;
    std::array<CNfShared<EonAfItem>, kAfItems> afItems;
    std::atomic<int> afCount{0};

    CNfShared<bool> sendPs = true;
    CNfShared<bool> sendAf = true;
    CNfShared<bool> sendLinkage = true;
    CNfShared<bool> sendPty = true;
    CNfShared<bool> sendPin = true;
    CNfShared<bool> burst14b = true;

    void SetPs(std::string_view text);  // cut to eight characters, filled with blanks
    void Clear();                       // all but the six switches
    void SwitchAllOn();
};

// 14A: what a car radio should know of other networks; 14B: a burst when one of them begins a traffic announcement.
class EonGroupGenerator : public RdsGroupGenerator {
public:
    static constexpr int kNumberedEntries = 256;  // by programme service number
    static constexpr int kEntries = kNumberedEntries + kRdsEonSlots;

    explicit EonGroupGenerator(const RdsService& service);

    // Chooses what the next group carries.
    bool EonDue();
    bool BuildGroup(RdsGroup& group) override;
    bool WasBurst() const { return isBurst_; }

    // Any thread.

    EonEntry& GetEntry(int index) { return entries_[index]; }

    // The entry that an operator's slot fills: that of its number, else one of its own.
    int EntryOfSlot(int slot) const;

    // Starts the burst when the entry is sent at all.
    void SetEntryTa(int index, bool ta);

    struct Slot {
        CNfShared<bool> enabled = false;
        CNfShared<int> psn = -1;
    };
    std::array<Slot, kRdsEonSlots> slots;
    CNfShared<bool> enabled = false;
    CNfShared<bool> filterPsn = false;

    // --- Idle: no program switches these on ---
    void Reset();

private:
    bool PassesFilter(int index) const;
    bool SelectVariant(int variant);

    std::array<EonEntry, kEntries> entries_;
    std::atomic<uint32_t> burst_{0};  // entry and groups left

    int entry_ = 0;
    int variant_ = -1;
    std::array<uint16_t, kEntries> afIndex_{};

    // The group chosen.
    bool isBurst_ = false;
    int burstEntry_ = 0;
    int sentVariant_ = 0;
    uint16_t data_ = 0;
};
