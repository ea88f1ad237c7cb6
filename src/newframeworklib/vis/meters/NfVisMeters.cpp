#include "newframeworklib/vis/meters/NfVisMeters.h"

#include <algorithm>
#include <atomic>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfMeterForm.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

constexpr int kHistoryFrames = 2048;  // 40 s
constexpr size_t kMaxGrids = 256;
constexpr int kFastHistoryFrames = 2 * kHistoryFrames;

}  // namespace

struct CNfVisMeters::Source {
    CNfMeterSourceCallback* callback;
    std::vector<size_t> descriptions;
    std::atomic<bool> isVisibilityDue{true};
};

void CNfVisClientMeters::ResetData() {
    reader_.lastFrame = -1;
}

CNfVisMeters::CNfVisMeters(const CStringAbbr& title) : CNfVis(title), history_(kHistoryFrames) {}
CNfVisMeters::~CNfVisMeters() = default;

CNfVisMeters::Source& CNfVisMeters::NeedSource(CNfMeterSourceCallback* callback) {
    const auto found = std::ranges::find_if(sources_, [=](const auto& source) { return source->callback == callback; });
    if (found != sources_.end()) return **found;
    auto& added = sources_.emplace_back(std::make_unique<Source>());
    added->callback = callback;
    return *added;
}

void CNfVisMeters::AddMeterItem(std::unique_ptr<CNfMeterSourceDesc> description) {
    if (isFinalized_) {
        NfLog(kLogError, "Meter \"%s\" comes too late", description->name.c_str());
        return;
    }
    for (CNfMeterDataItemSource& item : description->GetItems()) {
        if (item.once) item.ReadValue();
    }
    NeedSource(description->GetSource()).descriptions.push_back(descriptions_.size());
    descriptions_.push_back(std::move(description));
}

void CNfVisMeters::AddLayoutGrid(const CNfMeterLayoutGrid& grid) {
    if (isFinalized_) {
        NfLog(kLogError, "A layout grid comes too late");
        return;
    }
    grids_.grids.push_back(grid);
}

void CNfVisMeters::Finalize() {
    if (isFinalized_) return;
    isFinalized_ = true;
    if (fastSet) history_.SetSize(kFastHistoryFrames);
    isShown_.assign(descriptions_.size(), true);
    for (const auto& description : descriptions_) {
        if (description->instance < 0) description->instance = instance;
        if (description->core < 0) description->core = core;
    }
}

void CNfVisMeters::WriteItems(CSerialize& out) {
    out.AddInteger(NfVisTag::HideDelay, kSerializeInt8, hideDelay);
    for (const CNfMeterLayoutGrid& grid : grids_.grids) NfAddForm(out, NfVisTag::Grid, grid);
}

bool CNfVisMeters::ReadItem(CSerialize& in) {
    NfTakeItem(in, NfVisTag::HideDelay, hideDelay);
    if (!IsBlob(in, NfVisTag::Grid)) return false;
    if (grids_.grids.size() >= kMaxGrids || !NfReadForm(in, grids_.grids.emplace_back())) in.SetError();
    return true;
}

void CNfVisMeters::PublishMeterData(CNfMeterSourceCallback* source) {
    for (const auto& known : sources_) {
        if (!source || known->callback == source) known->isVisibilityDue = true;
    }
}

bool CNfVisMeters::NeedsVisThread() {
    return !descriptions_.empty();
}

void CNfVisMeters::OnVisTick(uint32_t time) {
    const bool skip = skipsTick_;
    skipsTick_ = !skip && !fastSet;
    if (skip) return;

    const bool isAtRest = isAtRest_;
    for (const auto& source : sources_) {
        if (source->callback) source->callback->OnMeterRefresh(this, 0);
        if (source->callback && isAtRest) source->callback->OnMeterRefresh(this, 1);
    }
    RefreshItems(isAtRest);
    RefreshVisibility();
    current_.time = time;
    AppendFrame(current_);
}

void CNfVisMeters::RefreshItems(bool isAtRest) {
    current_.sources.resize(descriptions_.size());
    for (size_t i = 0; i < descriptions_.size(); ++i) {
        CNfMeterSourceDesc& description = *descriptions_[i];
        for (CNfMeterDataItemSource& item : description.GetItems()) {
            if (CNfMeterSourceCallback* const source = description.GetSource()) source->OnMeterItem(&item);
            if (!item.once) item.ReadValue();
        }
        CNfMeterSource& shown = current_.sources[i];
        shown.items.assign(description.GetItems().begin(), description.GetItems().end());
        for (CNfMeterDataItem& item : shown.items) {
            const bool isLook = item.kind >= kNfMeterGradient && item.kind < kNfMeterPeakGradient;
            if (isAtRest && isLook) item.value |= kNfMeterGrey;
        }
    }
}

void CNfVisMeters::RefreshVisibility() {
    bool isDue = false;
    std::vector<CNfMeterVisibility> list;
    for (const auto& source : sources_) {
        if (!source->isVisibilityDue.exchange(false)) continue;
        isDue = true;
        list.clear();
        for (const size_t i : source->descriptions) list.push_back({descriptions_[i].get(), true});
        if (source->callback) source->callback->OnMeterVisibility(list);
        for (const size_t i : source->descriptions) {
            const auto answer = std::ranges::find(list, descriptions_[i].get(), &CNfMeterVisibility::desc);
            isShown_[i] = answer != list.end() && answer->shown;
        }
    }
    if (!isDue) return;
    current_.order.clear();
    for (size_t i = 0; i < descriptions_.size(); ++i) {
        static_cast<NfMeterTraits&>(current_.sources[i]) = *descriptions_[i];
        if (isShown_[i]) current_.order.push_back(static_cast<uint16_t>(i));
    }
}

void CNfVisMeters::AppendFrame(const CNfMeterData& data) {
    history_.Append(data);
    NotifyUpdated();
}

// Looks like the engine's own meters at rest: scales, texts and the marks of long measurements stay.
void CNfVisMeters::EmptyBars(uint32_t time) {
    constexpr uint16_t kMiddle = 0x8000;
    CNfMeterData frame;
    const int size = history_.GetSize();
    if (!history_.CopyFrame((history_.GetWritePosition() + size - 1) % size, frame)) return;
    for (CNfMeterSource& source : frame.sources) {
        if (source.type >= kNfMeterScale) continue;
        const bool hasMiddle = source.type == kNfMeterSymmetric || source.type == kNfMeterCentreZero;
        for (CNfMeterDataItem& item : source.items) {
            const bool isLevel = item.kind >= kNfMeterLevel && item.kind < kNfMeterPeakLine;
            const bool isLook = item.kind >= kNfMeterGradient && item.kind < kNfMeterPeakGradient;
            if (isLevel) item.value = hasMiddle ? kMiddle : 0;
            if (isLook) item.value |= kNfMeterGrey;
            if (item.kind == kNfMeterBackground) item.value = NfMeterColour::Black;
        }
    }
    frame.time = time;
    AppendFrame(frame);
}

bool CNfVisMeters::GetMeterData(CNfVisClientMeters* client, uint32_t time) {
    bool sourcesChanged = false;
    if (!history_.Read(client->reader_, time, client->data, sourcesChanged)) return false;
    if (sourcesChanged) {
        client->grids = grids_;
        client->sourcesChanged = true;
    }
    return true;
}

void CNfVisMeters::GetData(CNfVisClient* client, uint32_t time) {
    if (auto* const reader = dynamic_cast<CNfVisClientMeters*>(client)) GetMeterData(reader, time);
}
