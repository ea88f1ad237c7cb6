#pragma once

#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfParameter;

// What web pages may show of a parameter: asterisks in place of a password, nothing of a protected value. Not escaped.

enum class WhichValue : int { Current = 0, Backup = 1 };

std::string GetWebValueText(const CNfParameter& parameter, WhichValue which = WhichValue::Current);
CStringAbbr GetWebTitleWithValue(const CNfParameter& parameter, WhichValue which = WhichValue::Current);
