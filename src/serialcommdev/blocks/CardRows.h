#pragma once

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

// Declares a list whose choices no table can hold.
void DeclareList(CNfTableDeclarer declarer, NfRow row, const Choices& choices, int i = 0);

}  // namespace serialcommdev
