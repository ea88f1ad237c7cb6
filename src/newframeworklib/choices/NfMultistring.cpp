#include "newframeworklib/choices/NfMultistring.h"

CNfParameterMultistringItem::CNfParameterMultistringItem(const CStringAbbr& titles, int value, const char* identifier)
    : CStringAbbr(titles) {
    Value1 = value;
    if (identifier && *identifier) Identifier = identifier;
}

void CNfParameterMultistringItem::Clear() {
    CStringAbbr::Clear();
    grayList.Clear();
    grayed = false;
    alarm = false;
}
