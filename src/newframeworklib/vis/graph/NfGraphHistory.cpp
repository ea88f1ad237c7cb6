#include "newframeworklib/vis/graph/NfGraphHistory.h"

#include <algorithm>

CNfGraphHistory::CNfGraphHistory(int finestLength, int levelCount) {
    for (int level = 0; level < levelCount; ++level) {
        levels_.emplace_back().ring.assign(static_cast<size_t>(finestLength / GetDecimation(level)), kNfGraphMissing);
    }
}

void CNfGraphHistory::ForgetAll() {
    for (Level& level : levels_) {
        std::ranges::fill(level.ring, kNfGraphMissing);
        level.groupMax = kNfGraphMissing;  // the beginning of its group has not been seen
    }
}

void CNfGraphHistory::Store(int64_t tick, uint16_t code) {
    if (tick != newestTick_ + 1) ForgetAll();
    newestTick_ = tick;
    auto entry = static_cast<size_t>(tick);
    for (auto level = levels_.begin();;) {
        if (!level->source) level->ring[entry % level->ring.size()] = code;
        if (++level == levels_.end()) return;
        level->groupMax = std::max(level->groupMax, code);
        if (entry % kGroupSize != kGroupSize - 1) return;
        code = level->groupMax;
        level->groupMax = 0;
        entry /= kGroupSize;
    }
}

CNfGraphHistory::Entries CNfGraphHistory::GetStored(int level) const {
    const int64_t end = (newestTick_ + 1) / GetDecimation(level);
    const int64_t firstEver = level == 0 ? 1 : 0;
    return {std::max(end - GetLength(level), firstEver), end};
}

uint16_t CNfGraphHistory::GetCode(int level, int64_t entry) const {
    const Level& found = GetLevel(level);
    const size_t position = static_cast<size_t>(entry) % found.ring.size();
    return found.source ? found.source->GetGraphCode(static_cast<int>(position)) : found.ring[position];
}

std::span<uint16_t> CNfGraphHistory::GetPositions(int level, int first, int end) {
    if (level < 0 || level >= GetLevelCount() || first < 0 || end <= first || end > GetLength(level)) return {};
    return std::span(GetLevel(level).ring).subspan(static_cast<size_t>(first), static_cast<size_t>(end - first));
}
