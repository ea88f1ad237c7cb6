#pragma once

#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfParameter;

// What web pages may show of a parameter: asterisks in place of a password, nothing of a protected value. Not escaped.

enum class WhichValue : int { Current = 0, Backup = 1 };
enum class WebLogins { Shown, Masked };  // those within addresses

std::string GetWebValueText(const CNfParameter& parameter, WebLogins logins, WhichValue which = WhichValue::Current);
CStringAbbr GetWebTitleWithValue(const CNfParameter& parameter, WebLogins logins,
                                 WhichValue which = WhichValue::Current);
