#pragma once

#include <memory>
#include <string>

#include "newframeworklib/tree/NfParameterTable.h"

namespace nfgpio {

// The parameter of one input, output or event: "{name}" in the row's key and title stands for its name.
std::unique_ptr<CNfParameter> MakeNamed(const NfRow& row, const std::string& name, CNfParameterCallback* owner);

// A list that is filled at run time, and whose choice is saved by its identifier.
constexpr NfRow SelectorRow(const char* key, const char* title, const char* helpId, int max = 0) {
    return {.key = key,
            .title = title,
            .control = nfmultistring,
            .max = max,
            .set = NfFlag::StoreByIdentifier,
            .helpId = helpId};
}

// A line of text that the engine writes.
constexpr NfRow TextRow(const char* key, const char* title, int type, const char* helpId, CNfFlagSet flags = {}) {
    NfRow row = NfLabel(key, title, flags);
    row.type = type;
    row.helpId = helpId;
    return row;
}

inline bool IsValueChange(int kind) {
    return kind == NfKind::Changed || kind == NfKind::ClientChanged;
}

}  // namespace nfgpio
