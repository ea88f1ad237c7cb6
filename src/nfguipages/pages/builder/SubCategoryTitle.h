#pragma once

#include "nfcommonlib/text/StringAbbr.h"

namespace nfgui {

class CVoDivPageBuilderItemList;

// The first section title among its parameters, else their group's title with the number, which counts from 1.
CStringAbbr GetSubCategoryTitle(const CVoDivPageBuilderItemList& part, int number);

}  // namespace nfgui
