#include "newframeworklib/vis/graph/NfVisGraph.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

using Entries = CNfGraphHistory::Entries;

constexpr NfChoiceRow kTimeModes[] = {{"Relative", kNfGraphRelativeTime},
                                      {"Local", kNfGraphLocalTime},
                                      {"Remote", kNfGraphRemoteTime},
                                      {"UTC", kNfGraphUtc}};
constexpr NfRow kSettings[] = {
    {.key = "graph_datalayer", .title = "Data Layer|Layer", .control = nfmultistring, .max = 0},
    {.key = "graph_zoom", .title = "Zoom: %.1f", .type = nffloat, .min = 10, .max = 1000, .scale = 10, .value = 10},
    {.key = "graph_center", .title = "Center: %.0f%%", .value = 50},
    {.key = "graph_history", .title = "History: %.0f%%"},
    {.key = "graph_range",
     .title = "Samples per Pixel: %.1f|Range: %.1f",
     .type = nffloat,
     .min = 10,
     .max = 10000,
     .scale = 10,
     .value = 10},
    {.key = "graph_absolute_time", .title = "Time", .control = nfmultistring, .max = 3, .choices = kTimeModes},
};

// The tick in the view's first column. Scrolling goes back as far as the rings do.
int64_t FindFirstTick(const CNfGraphHistory& history, const GraphRenderRequest& view) {
    const int64_t newest = history.GetNewestTick();
    const int64_t older = std::min<int64_t>(newest, history.GetLength(0)) - view.samples - 1;
    const double share = std::clamp(view.history, 0.0F, 1.0F);
    return newest - view.samples - static_cast<int64_t>(std::floor(static_cast<double>(older) * share));
}

// The coarsest that has at least one entry for each column.
int ChooseLevel(const CNfGraphHistory& history, const GraphRenderRequest& view) {
    int level = history.GetLevelCount() - 1;
    while (CNfGraphHistory::GetDecimation(level) > view.samples / view.plotWidth) --level;
    return level;
}

// Gives the entries that it has looked at.
Entries FillColumns(const CNfGraphHistory& history, int level, int64_t firstTick, const CNfGraphValueAxis& axis,
                    GraphRenderRequest& view) {
    const Entries stored = history.GetStored(level);
    const auto entryAt = [&](int column) {
        const int64_t tick = firstTick + int64_t{column} * view.samples / view.plotWidth;
        return tick < 0 ? -1 : tick / CNfGraphHistory::GetDecimation(level);
    };
    for (int column = 0; column < view.plotWidth; ++column) {
        const int64_t first = entryAt(column), end = entryAt(column + 1);
        if (first < stored.first || end > stored.end) continue;
        uint16_t largest = 0;
        for (int64_t entry = first; entry < end; ++entry) largest = std::max(largest, history.GetCode(level, entry));
        if (largest <= kNfGraphMaxValue) view.columns[column] = axis.GetRowOfCode(largest);
    }
    return {entryAt(0), entryAt(view.plotWidth)};
}

}  // namespace

// --- Declaring -------------------------------------------------------------------------------------------------------

CNfVisGraph::CNfVisGraph(const CStringAbbr& visTitle) : CNfVis(visTitle) {
    for (const NfRow& row : kSettings) AddParameter(NfMakeParameter(row));
}

void CNfVisGraph::SetRanges(float min, float max, float lo, float hi) {
    NfGraphScales& scales = layout_.scales;
    scales.min = min;
    scales.max = max;
    scales.lo = lo;
    scales.hi = hi;
}

void CNfVisGraph::SetHistory(int finestLength, int levels) {
    layout_.finestLength = finestLength;
    layout_.levelCount = levels;
}

int CNfVisGraph::AddTrace(const char* identifier, const CStringAbbr& traceTitle, CNfVisGraphSource* source) {
    if (isFinalized_) {
        NfLog(kLogError, "Graph trace \"%s\" comes too late", identifier);
        return -1;
    }
    layout_.traces.push_back({identifier, traceTitle});
    sources_.push_back(source);
    return GetTraceCount() - 1;
}

void CNfVisGraph::Finalize() {
    if (isFinalized_) return;
    isFinalized_ = true;
    CNfParameter& layers = *GetParameters()->FindByName("graph_datalayer");
    int value = 0;
    for (const NfGraphLayout::Trace& trace : layout_.traces) {
        layers.AddMultistringItem(trace.title, value++, trace.identifier.c_str());
    }
    layers.Finalize();

    if (owner && layout_.IsSound()) {
        timeBase_ = owner->GetVisGraphMgr().Join(*this, layout_.timeBase, layout_.GetRingBytes());
    }
    if (!timeBase_) {
        NfLog(kLogError, "Graph \"%s\" stays without data", GetIdentifier().c_str());
        return;
    }
    for (int i = 0; i < GetTraceCount(); ++i) histories_.emplace_back(layout_.finestLength, layout_.levelCount);
    current_.assign(histories_.size(), kNfGraphMissing);
}

void CNfVisGraph::WriteItems(CSerialize& out) {
    const CGrabSimpleCritSec guard(&lock_, "WriteItems");
    layout_.WriteItems(out);
}

// --- Titles and colours ----------------------------------------------------------------------------------------------

CStringAbbr CNfVisGraph::GetTraceTitle(int trace) const {
    const CGrabSimpleCritSec guard(&lock_, "GetTraceTitle");
    return trace >= 0 && trace < GetTraceCount() ? layout_.traces[static_cast<size_t>(trace)].title : CStringAbbr();
}

void CNfVisGraph::SetTraceTitle(int trace, const CNfTitle& traceTitle) {
    if (trace < 0 || trace >= GetTraceCount()) return;
    {
        const CGrabSimpleCritSec guard(&lock_, "SetTraceTitle");
        layout_.traces[static_cast<size_t>(trace)].title.Variants = traceTitle.first.Variants;
        ++dataVersion_;
    }
    if (owner) owner->UpdateVisGraphDataListTitle(this, trace);
}

void CNfVisGraph::SetGradient(const CNfGradient& gradient) {
    const CGrabSimpleCritSec guard(&lock_, "SetGradient");
    gradient_ = gradient;
    ++gradientVersion_;
    ++dataVersion_;
}

CNfGradient CNfVisGraph::GetGradient() const {
    const CGrabSimpleCritSec guard(&lock_, "GetGradient");
    return gradient_;
}

CNfParameter* CNfVisGraph::FindEnableParameter() const {
    return owner && !layout_.enableKey.empty() ? owner->FindParameterByPath(layout_.enableKey.c_str()) : nullptr;
}

bool CNfVisGraph::IsCollectionDisabled() const {
    const CNfParameter* const enable = FindEnableParameter();
    return enable && enable->GetValue() == 0;
}

CStringAbbr CNfVisGraph::GetDisabledText() const {
    CStringAbbr text, place, name;
    const CNfParameter* const enable = FindEnableParameter();
    if (!enable) return text;
    enable->GetTitleWithoutValue(name);
    if (const CNfCoreDescriptor* const found = owner->FindCoreDescriptor(enable->instance, enable->core)) {
        const CNfTextGuard guard("GetDisabledText");
        place = found->title.first;
    }
    for (const int width : {80, 24, 16, 12, 8}) {
        text.sprintf_add("Data collection disabled.\nEnable %s - %s", place.GetByLength(width).c_str(),
                         name.GetByLength(width).c_str());
    }
    text.sprintf_add("Data collection disabled.\n%s - %s", place.GetShortest().c_str(), name.GetShortest().c_str());
    return text;
}

// --- The rings -------------------------------------------------------------------------------------------------------

CNfGraphHistory* CNfVisGraph::FindHistory(int trace) {
    return trace >= 0 && trace < std::ssize(histories_) ? &histories_[static_cast<size_t>(trace)] : nullptr;
}

std::span<uint16_t> CNfVisGraph::FindPositions(const CNfVisGraph_DataRequest& request) {
    CNfGraphHistory* const history = FindHistory(request.trace);
    return history ? history->GetPositions(request.level, request.first, request.end) : std::span<uint16_t>();
}

void CNfVisGraph::SetLevelSource(int trace, int level, CNfGraphLevelSource* source) {
    const CGrabSimpleCritSec guard(&lock_, "SetLevelSource");
    CNfGraphHistory* const history = FindHistory(trace);
    if (history && level >= 0 && level < history->GetLevelCount()) history->SetSource(level, source);
}

void CNfVisGraph::Collect() {
    std::vector<uint16_t> codes(layout_.traces.size(), kNfGraphNoValue);
    const size_t asked = IsCollectionDisabled() ? 0 : sources_.size();
    // A tick that is left out would cost the whole history, so the fault of a source counts as no value.
    RunGuarded([&] {
        for (size_t i = 0; i < asked; ++i) {
            if (sources_[i]) codes[i] = layout_.scales.ToCode(sources_[i]->GetGraphValue(this, static_cast<int>(i)));
        }
    });
    StoreTick(codes.data(), timeBase_);
}

void CNfVisGraph::StoreTick(const uint16_t* codesOrNull, CNfVisGraph_TimeBase* timeBase) {
    const CGrabSimpleCritSec guard(&lock_, "StoreTick");
    utc_ = timeBase->GetStamp(CNfVisGraph_TimeBase::Utc);
    engineLocal_ = timeBase->GetStamp(CNfVisGraph_TimeBase::EngineLocal);
    for (size_t i = 0; i < histories_.size(); ++i) {
        current_[i] = codesOrNull ? codesOrNull[i] : uint16_t{kNfGraphMissing};
        histories_[i].Store(timeBase->GetCounter(), current_[i]);
    }
    ++dataVersion_;
}

std::vector<uint16_t> CNfVisGraph::GetCurrentValues() const {
    const CGrabSimpleCritSec guard(&lock_, "GetCurrentValues");
    return current_;
}

bool CNfVisGraph::ReadHistory(const CNfVisGraph_DataRequest& request, std::vector<uint16_t>& codes) {
    const CGrabSimpleCritSec guard(&lock_, "ReadHistory");
    codes.resize(FindPositions(request).size());
    int position = request.first;
    for (uint16_t& code : codes) code = FindHistory(request.trace)->GetCode(request.level, position++);
    return !codes.empty();
}

bool CNfVisGraph::DeliverHistory(const CNfVisGraph_DataRequest& request, std::span<const uint16_t> codes) {
    const CGrabSimpleCritSec guard(&lock_, "DeliverHistory");
    const std::span<uint16_t> positions = FindPositions(request);
    if (positions.empty() || positions.size() != codes.size()) return false;
    // What the engine lacks too is not asked for again.
    std::ranges::replace_copy_if(
        codes, positions.begin(), [](uint16_t code) { return code >= kNfGraphRequested; }, uint16_t{kNfGraphNoValue});
    requests_.OnAnswered(request);
    ++dataVersion_;
    return true;
}

// --- Views -----------------------------------------------------------------------------------------------------------

void CNfVisGraph::PrepareView(GraphRenderRequest& view) {
    view.rows.clear();
    view.times.clear();
    if (view.columns && view.plotWidth > 0) std::fill_n(view.columns, view.plotWidth, GraphRenderRequest::kGap);
    for (const CNfVisGraph_DataRequest& request : FillView(view)) requestHandler_.load()->RequestData(request);
}

CNfGraphRequests::Requests CNfVisGraph::FillView(GraphRenderRequest& view) {
    const CGrabSimpleCritSec guard(&lock_, "PrepareView");
    CNfGraphHistory* const history = FindHistory(view.dataLayer);
    if (!history) return {};
    const CNfGraphValueAxis axis(layout_.scales, view);
    view.gradient = axis.PlaceGradient(gradient_);
    view.rows = axis.MakeLabels();

    const int64_t firstTick = FindFirstTick(*history, view), intervalMs = timeBase_->GetInterval();
    const int64_t rightEdgeMs = (firstTick + view.samples - history->GetNewestTick()) * intervalMs;
    view.times = NfMakeGraphTimeLabels(layout_.scales, view, GetReferenceTimeMs(view.timeMode) + rightEdgeMs,
                                       view.samples * intervalMs);
    if (!view.columns || view.plotWidth <= 0 || view.plotWidth > view.samples) return {};

    const int level = ChooseLevel(*history, view);
    const Entries shown = FillColumns(*history, level, firstTick, axis, view);
    if (!layout_.fillMissing || !requestHandler_) return {};
    requests_.Expire(*history, view.dataLayer);
    return requests_.Plan(*history, view.dataLayer, level, shown);
}

int64_t CNfVisGraph::GetReferenceTimeMs(int timeMode) const {
    if (timeMode == kNfGraphRelativeTime) return 0;
    const int64_t stamp = timeMode == kNfGraphLocalTime    ? FileTimeToLocal(utc_)
                          : timeMode == kNfGraphRemoteTime ? engineLocal_
                                                           : utc_;
    return stamp / CNfVisGraph_TimeBase::kStampUnitsPerMs;
}
