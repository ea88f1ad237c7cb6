#pragma once

#include <span>

#include "newframeworklib/tree/NfParameterTable.h"

// Table rows for what the engine shows and never saves.

constexpr NfRow ReadoutRow(const char* key, const char* title, int type, float scale = 1) {
    NfRow row = NfLabel(key, title);
    row.type = type;
    row.scale = scale;
    return row;
}

// Off or on; or, with states, one of them, of which all but the first are alarms.
constexpr NfRow AlarmRow(const char* key, const char* title, std::span<const NfChoiceRow> states = {}) {
    NfRow row = ReadoutRow(key, title, nfint);
    row.control = nfalarm;
    row.min = 0;
    row.max = states.empty() ? 1 : states.back().value;
    row.choices = states;
    return row;
}

// The parameter of an AlarmRow with states.
std::unique_ptr<CNfParameter> MakeStateAlarm(const NfRow& row);
