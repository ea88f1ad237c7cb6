#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/choices/NfGrayList.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/NfShared.h"

// One choice of a multistring parameter: Value1 is its value, Identifier the key under which it is saved.
class CNfParameterMultistringItem : public CStringAbbr {
public:
    CNfParameterMultistringItem() = default;
    CNfParameterMultistringItem(const CStringAbbr& titles, int value, const char* identifier = "");

    void Clear() override;

    CNfParameterAutoGrayList grayList;
    mutable CNfShared<bool> grayed = false;  // the only part that changes while the list is shared
    bool alarm = false;                      // being at this choice is an active alarm
};

// A list never changes once it is shared; a change makes a new one. An item pointer keeps the list of its item alive.
using CNfMultistringList = std::shared_ptr<const std::vector<CNfParameterMultistringItem>>;
using CNfMultistringItemPtr = std::shared_ptr<const CNfParameterMultistringItem>;
