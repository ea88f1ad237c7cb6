#include "newframeworklib/audio/NfAudioMetadata.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"

namespace {

uint32_t Pack(int id, int value) {
    return static_cast<uint32_t>(id) << 16 | static_cast<uint16_t>(value);
}
CNfAudioMetadata Unpack(uint32_t word) {
    return {static_cast<uint16_t>(word >> 16), static_cast<int16_t>(word & 0xFFFF)};
}

}  // namespace

std::optional<int16_t> CNfAudioMetadataTable::Find(int id) const {
    if (id <= 0) return std::nullopt;
    for (const Word& word : words_) {
        const CNfAudioMetadata entry = Unpack(word.load(std::memory_order_relaxed));
        if (entry.id == id) return entry.value;
    }
    return std::nullopt;
}

CNfAudioMetadataTable::Word* CNfAudioMetadataTable::FindWord(int id) {
    const auto found = std::ranges::find_if(words_, [id](const Word& word) { return Unpack(word).id == id; });
    return found != words_.end() ? &*found : nullptr;
}

bool CNfAudioMetadataTable::Set(int id, int value) {
    if (id <= 0 || id > UINT16_MAX) return false;
    const CGrabSimpleCritSec guard(&lock_, "Set");
    Word* word = FindWord(id);
    if (!word) word = FindWord(0);
    if (!word) {
        NfLog(kLogError, "An audio set has no room for metadata %i", id);
        return false;
    }
    return word->exchange(Pack(id, value)) != Pack(id, value);
}

bool CNfAudioMetadataTable::Remove(int id) {
    const CGrabSimpleCritSec guard(&lock_, "Remove");
    Word* const word = id > 0 ? FindWord(id) : nullptr;
    if (word) *word = 0;
    return word != nullptr;
}

bool CNfAudioMetadataTable::Replace(const std::vector<CNfAudioMetadata>& list) {
    const CGrabSimpleCritSec guard(&lock_, "Replace");
    bool changed = false;
    for (const CNfAudioMetadata& old : GetAll()) {
        const bool stays = std::ranges::any_of(list, [&](const CNfAudioMetadata& entry) { return entry.id == old.id; });
        if (!stays) changed |= Remove(old.id);
    }
    for (const CNfAudioMetadata& entry : list) changed |= Set(entry.id, entry.value);
    return changed;
}

std::vector<CNfAudioMetadata> CNfAudioMetadataTable::GetAll() const {
    std::vector<CNfAudioMetadata> all;
    for (const Word& word : words_) {
        if (const CNfAudioMetadata entry = Unpack(word); entry.id != 0) all.push_back(entry);
    }
    std::ranges::sort(all, {}, &CNfAudioMetadata::id);
    return all;
}
