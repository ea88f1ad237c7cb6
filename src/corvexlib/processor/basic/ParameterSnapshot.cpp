#include "corvexlib/processor/basic/ParameterSnapshot.h"

#include "newframeworklib/groups/NfAdjLevels.h"
#include "newframeworklib/tree/NfParameterTable.h"

void CParameterSnapshot::Init(const CNfParameterList& live) {
    live_ = &live;
    for (const CNfParameter* const parameter : live)
        list_.Add(copies_.emplace_back(std::make_unique<CNfParameter>(*parameter)).get());
}

void CParameterSnapshot::Take() {
    for (int i = 0; i < list_.GetCount(); ++i) list_.GetItem(i)->CopyValueFrom(*live_->GetItem(i));
}

std::string CParameterSnapshot::Encode() const {
    return CNfAdjLevels::Encode(CNfAdjLevels::ListToText(list_));
}

bool CParameterSnapshot::Decode(const std::string& text) {
    const std::string items = CNfAdjLevels::Decode(text);
    if (items.empty()) return false;
    Take();
    return CNfAdjLevels::ApplyText(items, list_);
}

std::unique_ptr<CNfParameter> MakeSnapshotParameter(CNfParameterCallback* owner, const char* key, const char* title) {
    return NfMakeParameter(
        {.key = key, .title = title, .control = nftext, .type = nfstring, .clear = NfFlag::Visible, .maxText = 8192},
        owner);
}
