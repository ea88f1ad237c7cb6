#pragma once

#include <string>

#include "nfcommonlib/text/StringAbbr.h"

namespace nfgui {

// The answer to GM_HELPQUERY.
struct COnlineHelpContent {
    bool answered = false;
    CStringAbbr title;
    std::string text;
};

}  // namespace nfgui
