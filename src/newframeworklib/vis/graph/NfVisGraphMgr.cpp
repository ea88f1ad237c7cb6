#include "newframeworklib/vis/graph/NfVisGraphMgr.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

namespace Tag = NfGraphTag;

constexpr int kMaxMadeUpTicks = 10;
constexpr int kMaxTimeBases = 1024;
constexpr size_t kMaxGraphs = 1024;
constexpr int64_t kMaxBytesOfAllRings = int64_t{256} << 20;  // of all graphs together
// No engine gets there, and no sum of a view overflows below.
constexpr int64_t kMaxCounter = int64_t{1} << 36, kMaxStamp = int64_t{1} << 61;

void AddPair(CSerialize& out, int id, std::pair<int, int> first, std::pair<int, int> second) {
    CSerialize form;
    form.AddInt32(first.first, first.second);
    form.AddInt32(second.first, second.second);
    out.AddSerialize(id, form);
}

}  // namespace

// --- Time base -------------------------------------------------------------------------------------------------------

CNfVisGraph_TimeBase::CNfVisGraph_TimeBase(int index, int intervalMs)
    : index_(index),
      intervalMs_(std::clamp(intervalMs, kMinIntervalMs, kMaxIntervalMs)),
      callbacks_(NfCallbackListLock()) {}

CNfVisGraph* CNfVisGraph_TimeBase::GetGraph(int position) const {
    return position >= 0 && position < GetGraphCount() ? graphs_[static_cast<size_t>(position)] : nullptr;
}

void CNfVisGraph_TimeBase::Advance(uint32_t objectTime) {
    const auto interval = static_cast<uint32_t>(intervalMs_);
    const auto lateMs = [&] { return static_cast<int32_t>(objectTime - *due_); };
    if (!due_) due_ = objectTime + interval;
    if (lateMs() > kMaxMadeUpTicks * intervalMs_) due_ = objectTime;
    for (; lateMs() >= 0; *due_ += interval) Tick();
}

void CNfVisGraph_TimeBase::Tick() {
    const int64_t now = GetFileTimeNow();
    SetStamps(counter_ + 1, now, FileTimeToLocal(now));
    for (CNfVisGraph* const graph : graphs_) graph->Collect();
    callbacks_.ForEach(
        [this](CNfVisGraph_TimeBase_Callback* callback) { RunGuarded([&] { callback->OnTimeBaseTick(this); }); });
}

void CNfVisGraph_TimeBase::SetStamps(int64_t counter, int64_t utc, int64_t engineLocal) {
    counter_ = std::clamp<int64_t>(counter, 0, kMaxCounter);
    utc_ = std::clamp<int64_t>(utc, 0, kMaxStamp);
    local_ = std::clamp<int64_t>(engineLocal, 0, kMaxStamp);
}

// --- Manager ---------------------------------------------------------------------------------------------------------

CNfVisGraph_TimeBase* CNfVisGraphMgr::AddTimeBase(int intervalMs) {
    if (isFinalized_) {
        NfLog(kLogError, "A graph time base comes too late");
        return nullptr;
    }
    return timeBases_.emplace_back(std::make_unique<CNfVisGraph_TimeBase>(GetTimeBaseCount(), intervalMs)).get();
}

CNfVisGraph_TimeBase* CNfVisGraphMgr::GetTimeBase(int i) const {
    return i >= 0 && i < GetTimeBaseCount() ? timeBases_[static_cast<size_t>(i)].get() : nullptr;
}

CNfVisGraph_TimeBase* CNfVisGraphMgr::Join(CNfVisGraph& graph, int timeBase, int64_t ringBytes) {
    CNfVisGraph_TimeBase* const found = GetTimeBase(timeBase);
    const bool isAnnounced = !announced_ || std::ranges::count(*announced_, std::pair(graph.index, timeBase)) > 0;
    if (!found || !isAnnounced || ringBytes_ + ringBytes > kMaxBytesOfAllRings) return nullptr;
    ringBytes_ += ringBytes;
    found->graphs_.push_back(&graph);
    return found;
}

void CNfVisGraphMgr::Advance(uint32_t objectTime) {
    for (const auto& timeBase : timeBases_) timeBase->Advance(objectTime);
}

void CNfVisGraphMgr::Write(CSerialize& out) const {
    out.Clear();
    for (const auto& timeBase : timeBases_) {
        AddPair(out, Tag::TimeBase, {Tag::TimeBaseIndex, timeBase->GetIndex()},
                {Tag::Interval, timeBase->GetInterval()});
    }
    for (const auto& timeBase : timeBases_) {
        for (const CNfVisGraph* const graph : timeBase->graphs_) {
            AddPair(out, Tag::Graph, {Tag::VisNumber, graph->index}, {Tag::TimeBaseIndex, timeBase->GetIndex()});
        }
    }
}

bool CNfVisGraphMgr::Read(const void* bytes, int size) {
    announced_.emplace();
    return NfForEachItem(bytes, size, [this](const CSerialize& in) {
        const bool isTimeBase = IsBlob(in, Tag::TimeBase);
        if (!isTimeBase && !IsBlob(in, Tag::Graph)) return true;
        int index = -1, intervalMs = 0, visNumber = -1;
        const bool isSound = NfForEachItem(in.GetBlob(), [&](const CSerialize& field) {
            NfTakeItem(field, Tag::TimeBaseIndex, index);
            NfTakeItem(field, Tag::Interval, intervalMs);
            NfTakeItem(field, Tag::VisNumber, visNumber);
            return true;
        });
        if (!isSound) return false;
        if (isTimeBase) return index == GetTimeBaseCount() && index < kMaxTimeBases && AddTimeBase(intervalMs);
        announced_->emplace_back(visNumber, index);
        return announced_->size() <= kMaxGraphs;
    });
}
