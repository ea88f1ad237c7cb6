#pragma once

#include "newframeworklib/params/NfRights.h"

// Questions that several blocks ask about the parameters of others.

// The values of "status_system_error", whose title says what is wrong.
namespace NfSystemError {
enum : int32_t { None, Fault, OffAir };  // the last: no programme reaches the transmitter
}

// Off or on, unlike alarms with a list of states and those that only carry a figure or a text to monitoring systems.
inline bool IsTwoStateAlarm(const CNfParameter& parameter) {
    return parameter.controlType == nfalarm && parameter.dataType == nfint && parameter.minValue == 0 &&
           parameter.maxValue == 1;
}

// Whether a list has an item with this value. What is no list takes any number.
inline bool HasChoice(const CNfParameter& parameter, int32_t raw) {
    if (parameter.controlType != nfmultistring) return true;
    for (int i = 0; i < parameter.GetMultistringItemCount(); ++i) {
        const CNfMultistringItemPtr item = parameter.GetMultistringItem(i);
        if (item && item->Value1 == raw) return true;
    }
    return false;
}

// What the engine tells, and nobody may say in its place.
inline bool IsReadOut(const CNfParameter& parameter) {
    return !parameter.IsEditable() || parameter.controlType == nfalarm;
}

// Commands without a login may reach it: those of the UDP port and of task scripts.
inline bool IsOpenToScripts(const CNfParameter& parameter) {
    return parameter.controlType != nfcoupler && !parameter.Has(NfFlag::WebHidden) &&
           !parameter.Has(NfFlag::Internal) && !parameter.Has(NfFlag::ReadOnly) && parameter.MatchesLevelMask(0) &&
           !parameter.IsProtected() && parameter.MayChange(kNfNoLogin);
}

inline bool IsPasswordParameter(const CNfParameter& parameter) {
    return NfGetSecret(parameter) == NfSecret::Password;
}
