#pragma once

#include <string>

#include "newframeworklib/texts/NfTitle.h"

class CNfParameter;

// Options that no program sets. The code reads these defaults.

namespace snmplink {

struct CMibwrightIdleSettings {
    bool withSettings = true;   // this engine sets snmpd up
    bool hasMenuEntry = false;  // on the main web page
    CStringAbbr groupTitle = MakeTitle("SNMP", "snmp");
    bool hasLocationPlaceholder = true;
    std::string urlPrefix = "/snmp";
    CNfParameter* location = nullptr;  // one that exists already
};

struct CMibwright_AlarmsIdleSettings {
    int lineSlots = 15;                  // one more than there are lines
    int groupSize = 5, groupOffset = 1;  // a line starts a column when its number plus the offset is a multiple
};

}  // namespace snmplink
