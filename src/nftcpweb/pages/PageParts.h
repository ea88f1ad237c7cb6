#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CNfPresetManager;
struct CNfPresetEntry;
struct CNfTitle;

// What several pages share.

inline constexpr char kNoForeignFrame[] = "X-Frame-Options: SAMEORIGIN\r\n";  // whose visitors would click our links

// What follows this folder in a path: "" or "/...". None when the path is not the folder nor below it.
std::optional<std::string> PathBelow(const std::string& path, std::string_view folder);

std::string TitleOr(const CNfTitle* title, const char* otherwise);  // its longest text, not escaped

// A row of a table from texts, and from markup.
std::string TextRow(std::initializer_list<std::string> texts);
std::string MarkupRow(std::initializer_list<std::string> cells);

std::vector<CNfPresetEntry> GetSortedPresets(const CNfPresetManager* manager);  // none without a manager
const char* KindCell(const CNfPresetEntry& preset);
