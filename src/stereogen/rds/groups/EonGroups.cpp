#include "stereogen/rds/groups/EonGroups.h"

namespace {

constexpr uint32_t kBurstGroups = 8;
constexpr int kBurstCountBits = 8;

constexpr int kVariantAf = 4, kVariantLinkage = 12, kVariantPty = 13, kVariantPin = 14;

}  // namespace

void EonEntry::SetPs(std::string_view text) {
    uint64_t packed = 0;
    for (size_t i = 0; i < 8 && !text.empty(); ++i) {
        const char c = i < text.size() && text[i] ? text[i] : ' ';
        packed = packed << 8 | static_cast<uint8_t>(c);
    }
    ps = packed;
}

void EonEntry::Clear() {
    pi = -1;
    ps = 0;
    tp = false;
    ta = false;
    pty = -1;
    pin = 0;
    linkage = 0;
    afCount = 0;
}

void EonEntry::SwitchAllOn() {
    for (CNfShared<bool>* flag : {&sendPs, &sendAf, &sendLinkage, &sendPty, &sendPin, &burst14b}) *flag = true;
}

EonGroupGenerator::EonGroupGenerator(const RdsService& service) : RdsGroupGenerator(service) {}

int EonGroupGenerator::EntryOfSlot(int slot) const {
    const int psn = slots[slot].psn;
    return psn >= 0 && psn < kNumberedEntries ? psn : kNumberedEntries + slot;
}

void EonGroupGenerator::SetEntryTa(int index, bool ta) {
    EonEntry& entry = entries_[index];
    const bool begins = ta && !entry.ta;
    entry.ta = ta;
    if (begins && entry.burst14b && entry.pi > 0 && PassesFilter(index)) {
        burst_ = static_cast<uint32_t>(index) << kBurstCountBits | kBurstGroups;
    }
}

bool EonGroupGenerator::PassesFilter(int index) const {
    if (index >= kNumberedEntries) return slots[index - kNumberedEntries].enabled;
    if (!filterPsn) return true;
    for (const Slot& slot : slots) {
        if (slot.enabled && slot.psn == index) return true;
    }
    return false;
}

bool EonGroupGenerator::EonDue() {
    if (!enabled) return false;
    uint32_t burst = burst_;
    if (burst & 0xFF) {
        burst_.compare_exchange_strong(burst, burst - 1);
        burstEntry_ = static_cast<int>(burst >> kBurstCountBits);
        isBurst_ = true;
        return true;
    }
    isBurst_ = false;
    for (int visited = 0; visited <= kEntries; ++visited) {
        if (entries_[entry_].pi > 0 && PassesFilter(entry_)) {
            while (++variant_ <= kVariantPin) {
                if (SelectVariant(variant_)) return true;
            }
        }
        entry_ = (entry_ + 1) % kEntries;
        variant_ = -1;
    }
    return false;
}

bool EonGroupGenerator::SelectVariant(int variant) {
    const EonEntry& entry = entries_[entry_];
    sentVariant_ = variant;
    if (variant < kVariantAf) {
        const uint64_t ps = entry.ps;
        data_ = static_cast<uint16_t>(ps >> (48 - 16 * variant));
        return entry.sendPs && ps != 0;
    }
    switch (variant) {
        case kVariantAf: {
            const int count = entry.afCount.load(std::memory_order_acquire);
            if (!entry.sendAf || count == 0) return false;
            uint16_t& index = afIndex_[entry_];
            if (index >= count) index = 0;
            const EonAfItem item = entry.afItems[index++];
            sentVariant_ = item.variant;
            data_ = static_cast<uint16_t>(item.first << 8 | item.second);
            return true;
        }
        case kVariantLinkage:
            data_ = static_cast<uint16_t>(entry.linkage);
            return entry.sendLinkage;
        case kVariantPty: {
            const int pty = entry.pty;
            data_ = static_cast<uint16_t>((entry.sendPty && pty > 0 ? pty << 11 : 0) | entry.ta);
            return true;
        }
        case kVariantPin: {
            const int pin = entry.pin;
            data_ = static_cast<uint16_t>(pin);
            return entry.sendPin && pin > 0;
        }
        default:
            return false;
    }
}

bool EonGroupGenerator::BuildGroup(RdsGroup& group) {
    const EonEntry& entry = entries_[isBurst_ ? burstEntry_ : entry_];
    const auto otherPi = static_cast<uint16_t>(entry.pi);
    group = isBurst_ ? MakeGroup(14, 1, entry.tp << 4 | entry.ta << 3, 0, otherPi)
                     : MakeGroup(14, 0, entry.tp << 4 | sentVariant_, data_, otherPi);
    return true;
}
