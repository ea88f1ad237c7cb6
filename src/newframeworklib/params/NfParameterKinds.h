#pragma once

#include "newframeworklib/params/NfParameter.h"

// Questions that several blocks ask about the parameters of others.

// Off or on, unlike alarms with a list of states and those that only carry a figure or a text to monitoring systems.
inline bool IsTwoStateAlarm(const CNfParameter& parameter) {
    return parameter.controlType == nfalarm && parameter.dataType == nfint && parameter.minValue == 0 &&
           parameter.maxValue == 1;
}

// Commands without a login may reach it: those of the UDP port and of task scripts.
inline bool IsOpenToScripts(const CNfParameter& parameter) {
    return parameter.controlType != nfcoupler && !parameter.Has(NfFlag::WebHidden) &&
           !parameter.Has(NfFlag::Internal) && !parameter.Has(NfFlag::ReadOnly) && parameter.MatchesLevelMask(0) &&
           !parameter.IsProtected();
}
