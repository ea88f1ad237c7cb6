#pragma once

#include <string>
#include <vector>

#include "newframeworklib/tree/NfParameterTable.h"

// What the two kinds of card declare alike.
namespace serialcommdev {

// Choices that are made at run time.
using Choices = std::vector<CNfParameterMultistringItem>;

Choices ListPorts();  // "COM1" to "COM16", by their number

constexpr NfRow TextRow(const char* key, const char* title, const char* text, CNfFlagSet flags = {}) {
    NfRow row = NfLabel(key, title, flags);
    row.type = nfstring;
    row.text = text;
    return row;
}

constexpr NfRow ToggleRow(const char* key, const char* title, NfFieldRef field, CNfFlagSet flags = {}) {
    return {.key = key, .title = title, .control = nftoggle, .field = field, .set = flags};
}

constexpr NfRow ListRow(const char* key, const char* title, NfFieldRef field, std::span<const NfChoiceRow> choices,
                        CNfFlagSet flags = {}) {
    return {.key = key,
            .title = title,
            .control = nfmultistring,
            .min = choices.front().value,
            .max = choices.back().value,
            .field = field,
            .choices = choices,
            .set = flags};
}

std::string PairName(int pair, const char* between = "/");  // of AES or SDI channels, from 0: "1/2"

// Declares a list whose choices no table can hold.
void DeclareList(CNfTableDeclarer declarer, NfRow row, const Choices& choices, int i = 0);

}  // namespace serialcommdev
