#pragma once

#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfParameter;
class CNfParameterMultistringItem;

// What the GUI says about a parameter. None of these gives away a password or a protected value.
namespace nfgui {

bool IsPassword(const CNfParameter& parameter);
bool IsLongText(const CNfParameter& parameter);  // it is typed in several lines

CStringAbbr TitleOf(const CNfParameter& parameter);
CStringAbbr TitleWithValueOf(const CNfParameter& parameter);
std::string BackupTextOf(const CNfParameter& parameter);  // the value in the backup preset, with its unit
std::string ToolTipOf(const CNfParameter& parameter);
std::string PathWithValueOf(const CNfParameter& parameter);           // as the web pages and scripts take it
std::string GrayReasonOf(const CNfParameterMultistringItem& choice);  // empty when it is not grey
std::string WithGrayReason(const std::string& text, const std::string& conditions);

// An edit box parts its lines with CR LF, a parameter with LF.
std::string ToEditText(const std::string& valueText);
std::string FromEditText(std::string editText);

}  // namespace nfgui
