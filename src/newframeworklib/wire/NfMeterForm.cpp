#include "newframeworklib/wire/NfMeterForm.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/vis/meters/NfMeterData.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

constexpr size_t kMaxSources = 1024, kMaxItems = 256, kMaxCells = 256;
constexpr int kMaxSharePercent = 10000;  // the layout adds them up and divides by the sum
constexpr int kFlag1Bit = 1, kPlusSignBit = 2;

using Bytes = std::span<const uint8_t>;

// --- Writing ---------------------------------------------------------------------------------------------------------

void AddSource(CSerialize& out, const CNfMeterSource& source) {
    CSerialize form, items;
    form.AddInt32(NfMeterTag::Type, source.type);
    form.AddString(NfMeterTag::Name, source.name);
    form.AddString(NfMeterTag::GroupName, source.groupName);
    form.AddString(NfMeterTag::HelpName, source.helpName);
    NfAddForm(form, NfMeterTag::Title, source.title);
    form.AddInt32(NfMeterTag::GroupId, source.groupId);
    form.AddInt32(NfMeterTag::SizeShare, source.sizeShare);
    form.AddInt32(NfMeterTag::GapShare, source.gapShare);
    form.AddInteger(NfMeterTag::Flags, kSerializeInt8,
                    (source.flag1 ? kFlag1Bit : 0) | (source.plusSign ? kPlusSignBit : 0));
    for (const CNfMeterDataItem& item : source.items) NfAppendRaw(items, item.value, item.kind);
    form.AddSerialize(NfMeterTag::Items, items);
    for (uint16_t i = 0; i < source.items.size(); ++i) {
        if (!source.items[i].GetExt()) continue;
        CSerialize extension;
        NfAppendRaw(extension, i);
        NfAppendExtension(extension, *source.items[i].GetExt());
        form.AddSerialize(NfMeterTag::Extension, extension);
    }
    out.AddSerialize(NfMeterTag::Source, form);
}

void AddOrder(CSerialize& out, const std::vector<uint16_t>& order) {
    out.AddInt32(NfMeterTag::Order, static_cast<int>(order.size()));
    for (const uint16_t index : order) NfAppendRaw(out, index);
}

// An update can say that values and extensions changed, and nothing else.
bool HasSameLayout(const CNfMeterSource& a, const CNfMeterSource& b) {
    const auto isSameKind = [](const CNfMeterDataItem& x, const CNfMeterDataItem& y) {
        return x.kind == y.kind && !x.GetExt() == !y.GetExt();
    };
    return static_cast<const NfMeterTraits&>(a) == b && std::ranges::equal(a.items, b.items, isSameKind);
}

// --- Reading ---------------------------------------------------------------------------------------------------------

// The bytes begin with the index of the item.
bool ReadItemExtension(Bytes bytes, CNfMeterSource& source) {
    uint16_t item = 0;
    return NfTakeRaw(bytes, item) && item < source.items.size() && NfReadExtension(bytes, source.items[item]);
}

bool ReadItems(Bytes bytes, std::vector<CNfMeterDataItem>& items) {
    for (CNfMeterDataItem item; items.size() < kMaxItems && NfTakeRaw(bytes, item.value, item.kind);) {
        items.push_back(item);
    }
    return bytes.empty();
}

bool ReadSource(Bytes form, CNfMeterSource& source) {
    const bool isSound = NfForEachItem(form, [&source](const CSerialize& in) {
        NfTakeItem(in, NfMeterTag::Type, source.type);
        NfTakeItem(in, NfMeterTag::Name, source.name);
        NfTakeItem(in, NfMeterTag::GroupName, source.groupName);
        NfTakeItem(in, NfMeterTag::HelpName, source.helpName);
        NfTakeItem(in, NfMeterTag::GroupId, source.groupId);
        NfTakeItem(in, NfMeterTag::SizeShare, source.sizeShare);
        NfTakeItem(in, NfMeterTag::GapShare, source.gapShare);
        if (IsInteger(in, NfMeterTag::Flags)) {
            source.flag1 = (in.GetInteger() & kFlag1Bit) != 0;
            source.plusSign = (in.GetInteger() & kPlusSignBit) != 0;
        }
        if (IsBlob(in, NfMeterTag::Title)) return NfReadForm(in, source.title);
        if (IsBlob(in, NfMeterTag::Items)) return ReadItems(in.GetBlob(), source.items);
        return !IsBlob(in, NfMeterTag::Extension) || ReadItemExtension(in.GetBlob(), source);
    });
    source.sizeShare = std::clamp(source.sizeShare, 0, kMaxSharePercent);
    source.gapShare = std::clamp(source.gapShare, 0, kMaxSharePercent);
    return isSound;
}

bool ReadOrder(CSerialize& in, CNfMeterData& data) {
    data.order.clear();
    for (int left = in.GetInteger(); left > 0; --left) {
        in.ReadRawUInt16();
        const auto index = static_cast<uint16_t>(in.GetInteger());
        if (in.HasError() || index >= data.sources.size() || data.order.size() >= kMaxSources) return false;
        data.order.push_back(index);
    }
    return true;
}

bool ReadChangedValues(Bytes bytes, CNfMeterData& data) {
    for (uint16_t source = 0, item = 0, value = 0; NfTakeRaw(bytes, source, item, value);) {
        if (source >= data.sources.size() || item >= data.sources[source].items.size()) return false;
        data.sources[source].items[item].value = value;
    }
    return bytes.empty();
}

bool ReadChangedExtension(Bytes bytes, CNfMeterData& data) {
    uint16_t source = 0;
    return NfTakeRaw(bytes, source) && source < data.sources.size() && ReadItemExtension(bytes, data.sources[source]);
}

bool ReadGridRanges(Bytes bytes, CNfMeterLayoutGrid& grid) {
    uint8_t frontPanelUse = 0, displayUse = 0;
    const bool isWhole = NfTakeRaw(bytes, grid.minWidth, grid.maxWidth, grid.minHeight, grid.maxHeight, grid.minRatio,
                                   grid.maxRatio, grid.fitMinRatio, grid.fitMaxRatio, frontPanelUse, displayUse);
    grid.frontPanelUse = frontPanelUse != 0;
    grid.displayUse = displayUse != 0;
    return isWhole && std::isfinite(grid.fitMinRatio) && std::isfinite(grid.fitMaxRatio);
}

bool ReadCell(Bytes bytes, CNfMeterLayoutCell& cell) {
    if (!NfTakeRaw(bytes, cell.left, cell.top, cell.right, cell.bottom, cell.horizontal, cell.labels, cell.scale,
                   cell.inverted, cell.style)) {
        return false;
    }
    for (int first = 0, last = 0; NfTakeRaw(bytes, first, last);) cell.AddGroupRange(first, last);
    return bytes.empty();
}

}  // namespace

void NfAppendExtension(CSerialize& out, const CNfMeterDataItemExt& extension) {
    if (const auto* const word = dynamic_cast<const CNfMeterDataItemExt_DWORD*>(&extension)) {
        NfAppendRaw(out, word->value);
    } else if (const auto* const data = dynamic_cast<const CNfMeterDataItemExt_Data*>(&extension)) {
        out.AppendBytes(data->bytes.data(), static_cast<int>(data->bytes.size()));
    } else if (const auto* const text = dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(&extension)) {
        CSerialize form;
        NfWrite(form, text->text);
        out.AppendBytes(form.GetWritten().data(), static_cast<int>(form.GetWritten().size()));
    }
}

bool NfReadExtension(Bytes bytes, CNfMeterDataItem& item) {
    CNfMeterDataItemExt* const extension = item.GetOrCreateExt();
    if (auto* const word = dynamic_cast<CNfMeterDataItemExt_DWORD*>(extension)) return NfTakeRaw(bytes, word->value);
    if (auto* const text = dynamic_cast<CNfMeterDataItemExt_StringAbbr*>(extension)) {
        return NfRead(bytes.data(), static_cast<int>(bytes.size()), text->text);
    }
    auto* const data = dynamic_cast<CNfMeterDataItemExt_Data*>(extension);
    if (data) data->bytes.assign(bytes.begin(), bytes.end());
    return data != nullptr;
}

void WriteMeterStart(CSerialize& out, const CNfMeterData& now) {
    out.Clear();
    out.AddInt32(NfMeterTag::Time, static_cast<int>(now.time));
    out.AddInt32(NfMeterTag::SourceCount, static_cast<int>(now.sources.size()));
    for (const CNfMeterSource& source : now.sources) AddSource(out, source);
    AddOrder(out, now.order);
}

void WriteMeterUpdate(CSerialize& out, const CNfMeterData& now, const CNfMeterData& previous) {
    if (!std::ranges::equal(now.sources, previous.sources, HasSameLayout)) return WriteMeterStart(out, now);
    out.Clear();
    out.AddInt32(NfMeterTag::Time, static_cast<int>(now.time));
    CSerialize values;
    for (uint16_t source = 0; source < now.sources.size(); ++source) {
        for (uint16_t i = 0; i < now.sources[source].items.size(); ++i) {
            const CNfMeterDataItem &item = now.sources[source].items[i], &before = previous.sources[source].items[i];
            if (item.value != before.value) NfAppendRaw(values, source, i, item.value);
            if (item.GetExt() == before.GetExt() || item.GetExt()->Equals(*before.GetExt())) continue;
            CSerialize extension;
            NfAppendRaw(extension, source, i);
            NfAppendExtension(extension, *item.GetExt());
            out.AddSerialize(NfMeterTag::ChangedExtension, extension);
        }
    }
    if (!values.GetWritten().empty()) out.AddSerialize(NfMeterTag::ChangedValues, values);
    if (now.order != previous.order) AddOrder(out, now.order);
}

bool ReadMeterStart(const void* bytes, int size, CNfMeterData& data) {
    data = {};
    return ReadMeterUpdate(bytes, size, data);
}

bool ReadMeterUpdate(const void* bytes, int size, CNfMeterData& data) {
    size_t announced = data.sources.size();
    const bool isSound = NfForEachItem(bytes, size, [&](CSerialize& in) {
        NfTakeItem(in, NfMeterTag::Time, data.time);
        if (IsInteger(in, NfMeterTag::SourceCount)) {
            announced = static_cast<size_t>(in.GetInteger());
            data.sources.clear();
            data.order.clear();
            return announced <= kMaxSources;
        }
        if (IsBlob(in, NfMeterTag::Source)) {
            return data.sources.size() < announced && ReadSource(in.GetBlob(), data.sources.emplace_back());
        }
        if (IsInteger(in, NfMeterTag::Order)) return ReadOrder(in, data);
        if (IsBlob(in, NfMeterTag::ChangedValues)) return ReadChangedValues(in.GetBlob(), data);
        return !IsBlob(in, NfMeterTag::ChangedExtension) || ReadChangedExtension(in.GetBlob(), data);
    });
    return isSound && data.sources.size() == announced;
}

void NfWrite(CSerialize& out, const CNfMeterLayoutGrid& grid) {
    CSerialize fields;
    NfAppendRaw(fields, grid.minWidth, grid.maxWidth, grid.minHeight, grid.maxHeight, grid.minRatio, grid.maxRatio,
                grid.fitMinRatio, grid.fitMaxRatio, grid.frontPanelUse, grid.displayUse);
    out.Clear();
    out.AddSerialize(NfVisTag::GridRanges, fields);
    for (const CNfMeterLayoutCell& cell : grid.cells) {
        fields.Clear();
        NfAppendRaw(fields, cell.left, cell.top, cell.right, cell.bottom, cell.horizontal, cell.labels, cell.scale,
                    cell.inverted, cell.style);
        for (const auto& [first, last] : cell.ranges) NfAppendRaw(fields, first, last);
        out.AddSerialize(NfVisTag::GridCell, fields);
    }
}

bool NfRead(const void* bytes, int size, CNfMeterLayoutGrid& grid) {
    grid = {};
    return NfForEachItem(bytes, size, [&grid](const CSerialize& in) {
        if (IsBlob(in, NfVisTag::GridRanges)) return ReadGridRanges(in.GetBlob(), grid);
        if (!IsBlob(in, NfVisTag::GridCell)) return true;
        return grid.cells.size() < kMaxCells && ReadCell(in.GetBlob(), grid.cells.emplace_back());
    });
}
