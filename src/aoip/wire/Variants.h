#pragma once

#include <initializer_list>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

// One variant of a display text for each format. A format may leave out the last values.
template <class... Values>
CStringAbbr Variants(std::initializer_list<const char*> formats, Values... values) {
    CStringAbbr text;
    for (const char* const format : formats) {
        if constexpr (sizeof...(values) == 0) {
            text.Add(format);
        } else {
            text.Add(FormatString(format, values...));
        }
    }
    return text;
}

inline CStringAbbr Join(const CStringAbbr& first, const char* separator, const CStringAbbr& second) {
    return CStringAbbr::StringAbbrCat(first, &second, separator);
}

}  // namespace aoip
