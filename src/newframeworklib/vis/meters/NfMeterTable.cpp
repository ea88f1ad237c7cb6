#include "newframeworklib/vis/meters/NfMeterTable.h"

#include <memory>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

CNfMeterDataItemSource::Variable VariableOf(int dataType, const void* variable) {
    switch (dataType) {
        case nfi8:
            return static_cast<const int8_t*>(variable);
        case nfu8:
            return static_cast<const uint8_t*>(variable);
        case nfi16:
            return static_cast<const int16_t*>(variable);
        case nfu16:
            return static_cast<const uint16_t*>(variable);
        case nfint:
            return static_cast<const int32_t*>(variable);
        case nffloat:
            return static_cast<const float*>(variable);
        default:
            return std::monostate();  // GCC 14 takes "{}" for uninitialised
    }
}

}  // namespace

void CNfMeterDeclarer::Declare(std::span<const NfMeterRow> rows) {
    for (const NfMeterRow& row : rows) {
        for (int i = 0; i < (row.repeat ? repeat_ : 1); ++i) DeclareMeter(row, i);
    }
}

void CNfMeterDeclarer::DeclareItem(std::span<const NfMeterRow> rows, int i) {
    for (const NfMeterRow& row : rows) DeclareMeter(row, i);
}

void CNfMeterDeclarer::DeclareMeter(const NfMeterRow& row, int i) {
    auto meter = std::make_unique<CNfMeterSourceDesc>(owner_);
    meter->type = row.type;
    meter->name = NfNumbered(row.name, i);
    meter->groupName = row.groupName;
    if (row.type != kNfMeterScale) meter->title = *row.title ? MakeTitle(NfNumbered(row.title, i).c_str()) : title_;
    meter->groupId = row.group;
    meter->id = i;
    meter->sizeShare = row.sizeShare;
    meter->plusSign = row.plusSign;
    for (const NfMeterItemRow& item : row.items) {
        if (item.kind == 0) break;
        CNfMeterDataItemSource* added = nullptr;
        if (const void* const variable = record_.Find(item.field, i, row.name)) {
            added = meter->AddDataItemSource(item.kind, VariableOf(item.field.dataType, variable));
        } else {
            added = meter->AddConstant(item.kind, item.value);
        }
        added->link = item.link;
        added->decay = item.decay;
    }
    if (finish_) finish_(*meter);
    meters_.AddMeterItem(std::move(meter));
}
