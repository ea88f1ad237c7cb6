#include "newframeworklib/vis/graph/NfGraphRequests.h"

#include <algorithm>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

using Entries = CNfGraphHistory::Entries;
using Request = CNfVisGraph_DataRequest;

constexpr int64_t kMarginEntries = 32;  // a view that is being scrolled finds its neighbours there already
constexpr uint32_t kAnswerLimitMs = 10'000;

// With their margins; those that touch are one.
std::vector<Entries> FindMissingRuns(const CNfGraphHistory& history, int level, Entries shown) {
    const Entries stored = history.GetStored(level);
    std::vector<Entries> runs;
    for (int64_t entry = std::max(shown.first, stored.first); entry < std::min(shown.end, stored.end); ++entry) {
        if (history.GetCode(level, entry) != kNfGraphMissing) continue;
        const int64_t first = std::max(entry - kMarginEntries, stored.first);
        if (runs.empty() || runs.back().end < first) runs.push_back({first, first});
        runs.back().end = std::min(entry + 1 + kMarginEntries, stored.end);
    }
    return runs;
}

void Remark(CNfGraphHistory& history, const Request& request, uint16_t from, uint16_t to) {
    std::ranges::replace(history.GetPositions(request.level, request.first, request.end), from, to);
}

}  // namespace

CNfGraphRequests::Requests CNfGraphRequests::Plan(CNfGraphHistory& history, int trace, int level, Entries shown) {
    const int length = history.GetLength(level);
    Requests requests;
    for (Entries run : FindMissingRuns(history, level, shown)) {
        while (run.first < run.end) {
            const auto first = static_cast<int>(run.first % length);
            const int count = std::min({static_cast<int>(run.end - run.first), length - first, Request::kMaxCount});
            const int end = std::min(first + std::max(count, Request::kMinCount), length);
            requests.push_back({trace, level, std::clamp(end - Request::kMinCount, 0, first), end});
            run.first += count;
        }
    }
    for (const Request& request : requests) {
        DebugPrintf("Missing: L%i %i-%i (%i), \n", level, request.first, request.end - 1, request.end - request.first);
        Remark(history, request, kNfGraphMissing, kNfGraphRequested);
        pending_.push_back({request, platform::TickCount()});
    }
    return requests;
}

void CNfGraphRequests::OnAnswered(const Request& request) {
    std::erase_if(pending_, [&request](const Pending& pending) { return pending.request == request; });
}

void CNfGraphRequests::Expire(CNfGraphHistory& history, int trace) {
    const platform::TickMs now = platform::TickCount();
    std::erase_if(pending_, [&](const Pending& pending) {
        if (pending.request.trace != trace || now - pending.askedAt < kAnswerLimitMs) return false;
        Remark(history, pending.request, kNfGraphRequested, kNfGraphMissing);
        return true;
    });
}
