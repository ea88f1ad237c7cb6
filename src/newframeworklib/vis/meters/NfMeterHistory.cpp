#include "newframeworklib/vis/meters/NfMeterHistory.h"

#include <algorithm>

namespace {

// Object times wrap, so only their difference counts.
bool IsLater(uint32_t a, uint32_t b) {
    return static_cast<int32_t>(a - b) > 0;
}

bool IsPeak(const CNfMeterDataItem& item) {
    return item.kind >= kNfMeterLevel && item.kind <= kNfMeterPeakLine;
}

bool HasSameItems(const CNfMeterSource& a, const CNfMeterSource& b) {
    return std::ranges::equal(a.items, b.items, {}, &CNfMeterDataItem::kind, &CNfMeterDataItem::kind);
}

bool HasSameSources(const std::vector<CNfMeterSource>& a, const std::vector<CNfMeterSource>& b) {
    return std::ranges::equal(a, b, [](const CNfMeterSource& x, const CNfMeterSource& y) {
        const NfMeterTraits &xTraits = x, &yTraits = y;
        return xTraits == yTraits && HasSameItems(x, y);
    });
}

template <class Call>
void ForEachItem(const std::vector<CNfMeterSource>& sources, Call&& call) {
    for (const CNfMeterSource& source : sources) {
        for (const CNfMeterDataItem& item : source.items) call(item);
    }
}

bool IsSameExt(const std::shared_ptr<const CNfMeterDataItemExt>& a,
               const std::shared_ptr<const CNfMeterDataItemExt>& b) {
    return a == b || (a && b && a->Equals(*b));
}

}  // namespace

CNfMeterHistory::CNfMeterHistory(int size) {
    SetSize(size);
}

void CNfMeterHistory::SetSize(int size) {
    const CGrabSimpleCritSec guard(&lock_, "SetSize");
    frames_ = std::vector<Frame>(static_cast<size_t>(size));
    count_ = first_ = 0;
}

void CNfMeterHistory::Clear() {
    const CGrabSimpleCritSec guard(&lock_, "Clear");
    for (Frame& frame : frames_) frame.time = 0;
    first_ = count_;
}

void CNfMeterHistory::Append(const CNfMeterData& data) {
    Extensions extensions;
    ForEachItem(data.sources, [&](const CNfMeterDataItem& item) {
        if (item.kind >= kNfMeterFirstWithExt) extensions.push_back(item.ShareExt());
    });

    const CGrabSimpleCritSec guard(&lock_, "Append");
    if (!sources_ || !HasSameSources(*sources_, data.sources)) sources_ = std::make_shared<Sources>(data.sources);
    if (!order_ || *order_ != data.order) order_ = std::make_shared<Order>(data.order);
    if (!extensions_ || !std::ranges::equal(*extensions_, extensions, IsSameExt)) {
        extensions_ = std::make_shared<Extensions>(std::move(extensions));
    }
    Frame& frame = frames_[static_cast<size_t>(count_) % frames_.size()];
    frame.time = data.time;
    frame.sources = sources_;
    frame.order = order_;
    frame.extensions = extensions_;
    frame.values.clear();
    ForEachItem(data.sources, [&](const CNfMeterDataItem& item) { frame.values.push_back(item.value); });
    ++count_;
}

void CNfMeterHistory::Restore(const Frame& frame, CNfMeterData& out) {
    out.time = frame.time;
    auto value = frame.values.begin();
    auto extension = frame.extensions->begin();
    for (CNfMeterSource& source : out.sources) {
        for (CNfMeterDataItem& item : source.items) {
            item.value = *value++;
            if (item.kind >= kNfMeterFirstWithExt) item.SetExt(*extension++);
        }
    }
}

bool CNfMeterHistory::Read(CNfMeterReader& reader, uint32_t time, CNfMeterData& out, bool& sourcesChanged) const {
    const CGrabSimpleCritSec guard(&lock_, "getmeterdataint");
    const int64_t oldest = std::max(first_, count_ - static_cast<int64_t>(frames_.size()));
    int64_t last = reader.lastFrame;
    const bool isLost = last < oldest || last >= count_ || IsLater(reader.lastTime, time);
    if (isLost) last = -1;

    int64_t newest = last >= 0 ? last : oldest - 1;
    while (newest + 1 < count_ && !IsLater(GetFrame(newest + 1).time, time)) ++newest;
    if (newest < oldest || newest == last) return false;

    const Frame& frame = GetFrame(newest);
    if (reader.sources != frame.sources) {
        out.sources = *frame.sources;
        sourcesChanged = true;
    }
    if (reader.order != frame.order) {
        out.order = *frame.order;
        sourcesChanged = true;
    }
    Restore(frame, out);
    for (int64_t passed = last >= 0 ? last + 1 : newest; passed < newest; ++passed) {
        const Frame& other = GetFrame(passed);
        if (other.sources != frame.sources) continue;
        auto value = other.values.begin();
        for (CNfMeterSource& source : out.sources) {
            for (CNfMeterDataItem& item : source.items) {
                if (IsPeak(item)) item.value = std::max(item.value, *value);
                ++value;
            }
        }
    }
    reader = {newest, time, frame.sources, frame.order};
    return true;
}

int CNfMeterHistory::GetSize() const {
    const CGrabSimpleCritSec guard(&lock_, "GetSize");
    return static_cast<int>(frames_.size());
}

int CNfMeterHistory::GetWritePosition() const {
    const CGrabSimpleCritSec guard(&lock_, "GetWritePosition");
    return static_cast<int>(static_cast<size_t>(count_) % frames_.size());
}

uint32_t CNfMeterHistory::GetFrameTime(int position) const {
    const CGrabSimpleCritSec guard(&lock_, "GetFrameTime");
    const auto index = static_cast<size_t>(position);
    return index < frames_.size() ? frames_[index].time : 0;
}

bool CNfMeterHistory::CopyFrame(int position, CNfMeterData& out) const {
    const CGrabSimpleCritSec guard(&lock_, "CopyFrame");
    const auto index = static_cast<size_t>(position);
    if (index >= frames_.size() || frames_[index].time == 0) return false;
    const Frame& frame = frames_[index];
    out.sources = *frame.sources;
    out.order = *frame.order;
    Restore(frame, out);
    return true;
}
