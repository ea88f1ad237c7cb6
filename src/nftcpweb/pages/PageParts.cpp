#include "nftcpweb/pages/PageParts.h"

#include <algorithm>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"

std::optional<std::string> PathBelow(const std::string& path, std::string_view folder) {
    if (!EqualNoCase(path.substr(0, folder.size()), folder)) return std::nullopt;
    const std::string rest = path.substr(folder.size());
    return rest.empty() || rest.front() == '/' ? std::optional(rest) : std::nullopt;
}

std::string TitleOr(const CNfTitle* title, const char* otherwise) {
    const CNfTextGuard guard("TitleOr");
    return title && !title->first.IsEmpty() ? title->first.GetLongestText() : otherwise;
}

std::string TextRow(std::initializer_list<std::string> texts) {
    std::string row = "<tr>\n";
    for (const std::string& text : texts) row += "<td>" + HtmlText(text) + "</td>\n";
    return row + "</tr>\n";
}

std::string MarkupRow(std::initializer_list<std::string> cells) {
    std::string row = "<tr>";
    for (const std::string& cell : cells) row += cell.starts_with("<td") ? cell : "<td>" + cell + "</td>";
    return row + "</tr>\n";
}

std::vector<CNfPresetEntry> GetSortedPresets(const CNfPresetManager* manager) {
    std::vector<CNfPresetEntry> presets;
    if (manager) presets = manager->GetEntries();
    std::ranges::sort(presets, [](const auto& a, const auto& b) { return CompareNoCase(a.name, b.name) < 0; });
    return presets;
}

const char* KindCell(const CNfPresetEntry& preset) {
    if (preset.isFactory) return "<td> Factory</td>\n";
    if (preset.isProtected) return "<td bgcolor=\"#80FF80\"> Protected</td>\n";
    if (preset.accessDenied) return "<td bgcolor=\"#FF8080\"> Encrypted</td>\n";
    return "<td bgcolor=\"#FFFF80\"> User</td>\n";
}
