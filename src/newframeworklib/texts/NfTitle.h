#pragma once

#include "nfcommonlib/text/StringAbbr.h"

// A title as it is shown here, and the one under which the same thing appears on the other end of the remote link
// ("Client ..." and "Remote ..."). The second is usually empty; for a parameter it is the short label. The identifier
// of the first is the key of what bears the title.
struct CNfTitle {
    CStringAbbr first, second;

    CNfTitle() = default;
    CNfTitle(const CStringAbbr& text) : first(text) {}
    CNfTitle& operator=(const CStringAbbr& text);  // clears the second

    void Clear();
    bool operator==(const CNfTitle& other) const;
};

// Equal also in their identifiers, which the comparison of CStringAbbr leaves out.
bool SameText(const CStringAbbr& a, const CStringAbbr& b);

// "Attack: %.0f|Atk: %.0f" gives two variants; tables write their titles so.
CStringAbbr MakeTitle(const char* variants, const char* identifier = "", int value = 0);
