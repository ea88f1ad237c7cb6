#include "newframeworklib/vis/graph/NfGraphLayout.h"

#include <algorithm>

#include "newframeworklib/vis/graph/NfGraphHistory.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

namespace Tag = NfGraphTag;
using Bytes = std::span<const uint8_t>;

constexpr size_t kMaxTraces = 64, kMaxLabelRows = 64, kMaxTimeSteps = 64;
constexpr int kMinFinestLength = 8, kMaxFinestLength = 1 << 20, kMaxLevels = 8;
constexpr int64_t kMaxRingBytes = int64_t{64} << 20;

template <class... Numbers>
void AddFields(CSerialize& out, int id, Numbers... numbers) {
    CSerialize fields;
    NfAppendRaw(fields, numbers...);
    out.AddSerialize(id, fields);
}

bool ReadTrace(Bytes form, NfGraphLayout::Trace& trace) {
    return NfForEachItem(form, [&trace](const CSerialize& in) {
        NfTakeItem(in, Tag::TraceIdentifier, trace.identifier);
        return !IsBlob(in, Tag::TraceTitle) || NfReadForm(in, trace.title);
    });
}

bool ReadTimeSteps(Bytes bytes, std::vector<int32_t>& steps) {
    steps.clear();
    for (int32_t step = 0; steps.size() < kMaxTimeSteps && NfTakeRaw(bytes, step);) steps.push_back(step);
    return bytes.empty();
}

bool ReadBlob(int id, Bytes bytes, NfGraphLayout& layout) {
    NfGraphScales& scales = layout.scales;
    switch (id) {
        case Tag::Trace:
            return layout.traces.size() < kMaxTraces && ReadTrace(bytes, layout.traces.emplace_back());
        case Tag::Ranges:
            return NfTakeRaw(bytes, scales.min, scales.max, scales.lo, scales.hi);
        case Tag::LabelRow: {
            NfGraphLabelRow& row = scales.labelRows.emplace_back();
            return scales.labelRows.size() <= kMaxLabelRows && NfTakeRaw(bytes, row.start, row.step, row.end);
        }
        case Tag::TimeSteps:
            return ReadTimeSteps(bytes, scales.timeStepsMs);
        default:
            return true;
    }
}

}  // namespace

int64_t NfGraphLayout::GetRingBytes() const {
    int64_t codes = 0;
    for (int level = 0; level < levelCount; ++level) codes += finestLength / CNfGraphHistory::GetDecimation(level);
    return codes * std::ssize(traces) * int64_t{sizeof(uint16_t)};
}

bool NfGraphLayout::IsSound() const {
    return traces.size() <= kMaxTraces && levelCount >= 1 && levelCount <= kMaxLevels &&
           finestLength >= kMinFinestLength && finestLength <= kMaxFinestLength &&
           finestLength % CNfGraphHistory::GetDecimation(levelCount - 1) == 0 && GetRingBytes() <= kMaxRingBytes &&
           std::ranges::all_of(scales.timeStepsMs, [](int32_t step) { return step > 0; });
}

void NfGraphLayout::WriteItems(CSerialize& out) const {
    out.AddInt32(Tag::TimeBaseIndex, timeBase);
    CSerialize form;
    for (const Trace& trace : traces) {
        form.Clear();
        form.AddString(Tag::TraceIdentifier, trace.identifier);
        NfAddForm(form, Tag::TraceTitle, trace.title);
        out.AddSerialize(Tag::Trace, form);
    }
    out.AddInt32(Tag::FinestLength, finestLength);
    out.AddInt32(Tag::LevelCount, levelCount);
    AddFields(out, Tag::Ranges, scales.min, scales.max, scales.lo, scales.hi);
    for (const NfGraphLabelRow& row : scales.labelRows) {
        AddFields(out, Tag::LabelRow, row.start, row.step, row.end);
        out.AddString(Tag::LabelFormat, row.format);
    }
    form.Clear();
    for (const int32_t step : scales.timeStepsMs) NfAppendRaw(form, step);
    out.AddSerialize(Tag::TimeSteps, form);
    out.AddString(Tag::EnableKey, enableKey);
    out.AddInteger(Tag::FillMissing, kSerializeInt8, fillMissing);
}

bool NfGraphLayout::ReadItem(CSerialize& in) {
    if (in.GetId() < Tag::TimeBaseIndex || in.GetId() > Tag::FillMissing) return false;
    NfTakeItem(in, Tag::TimeBaseIndex, timeBase);
    NfTakeItem(in, Tag::FinestLength, finestLength);
    NfTakeItem(in, Tag::LevelCount, levelCount);
    NfTakeItem(in, Tag::EnableKey, enableKey);
    NfTakeItem(in, Tag::FillMissing, fillMissing);
    if (!scales.labelRows.empty()) NfTakeItem(in, Tag::LabelFormat, scales.labelRows.back().format);
    if (IsBlob(in) && !ReadBlob(in.GetId(), in.GetBlob(), *this)) in.SetError();
    return true;
}
