#pragma once

#include <string>
#include <string_view>
#include <vector>

// Lists of options in one text: command lines, queries of web requests, settings values.
//
//     wait=5 -force name="two words"
//
// Names are found in any case. The functions whose name ends in Sep, and FindOption, take the two separators: first the
// one between name and value, then the one between options ("=&" for queries). All others use "= ".

// True when the option is present; the value is empty for a bare name and when it is absent. The value may be null.
bool FindOption(std::string_view separators, std::string_view text, std::string_view name, std::string* value);
bool HasOption(std::string_view text, std::string_view name);

// The default when the option is absent or has no value.
int GetOptionInt(std::string_view text, std::string_view name, int defaultValue);
int GetOptionIntSep(std::string_view separators, std::string_view text, std::string_view name, int defaultValue);
int GetOptionHex(std::string_view text, std::string_view name, int defaultValue);

std::string GetOptionString(std::string_view text, std::string_view name);  // empty when absent
bool GetOptionStringIfPresent(std::string_view text, std::string_view name, std::string& out);

// Takes every option of that name out of the text; true when there was one.
bool RemoveOption(std::string& text, std::string_view name, bool caseSensitive);

// What follows the first option: the arguments of a command line without its program.
std::string StripFirstOption(std::string_view text);

// Command lines as one text and as a list, by the quoting rules that Windows programs share. No shell is involved, so
// no character but blanks, quotes and backslashes before quotes means anything.
std::vector<std::string> SplitCommandLine(std::string_view text);
std::vector<std::string> SplitParameters(std::string_view text);  // what follows the program

// Options with values stay readable for the functions above: name="two words".
std::string JoinCommandLine(const std::vector<std::string>& arguments);

// --- Idle: no program switches these on ---

// An absent option gives false and 0, one without a value gives false and leaves the number as it is.
bool GetOptionIntIfPresent(std::string_view text, std::string_view name, unsigned& out);
