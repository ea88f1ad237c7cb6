#include "nfguipages/pages/presets/VoDivPage_PresetMetadata.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {

void CVoDivPage_PresetMetadata::Layout(const Rect& area, bool first) {
    CNfParameter* const author = GetEntries().FindParameter("preset_author");
    CNfParameter* const tags = GetEntries().FindParameter("preset_tags");
    CNfParameter* level = GetEntries().FindParameter("preset_adjustment_level");
    if (level && level->GetMultistringItemCount() < 2) level = nullptr;

    const Rect inner = area.Shrunk(Insets::All(GetMargin(area)));
    const int gap = GetSmallMargin(area);
    const int rowHeight = std::clamp((inner.height - CDPI::Scaled(100)) / 2, CDPI::Scaled(25), CDPI::Scaled(50));
    auto [top, rest] = SplitRectDown(inner, rowHeight, gap);
    const bool tagsHaveOwnRow = tags && rest.height > CDPI::Scaled(250);
    const bool tagsInTopRow = tags && !tagsHaveOwnRow;

    CLayout_SpaceEvenly_Across cells(top, std::max((author != nullptr) + tagsInTopRow + (level != nullptr), 1), gap);
    Rect authorRect = author ? cells.NextCell() : Rect{};
    Rect tagsRect = tagsInTopRow ? cells.NextCell() : Rect{};
    if (tagsHaveOwnRow) {
        const RectPair rows = SplitRectDown(rest, rowHeight, gap);
        tagsRect = rows.first;
        rest = rows.second;
    } else if (author && tags && !level) {
        const int width = std::min(std::max(static_cast<int>(0.3 * top.width), CDPI::Scaled(250)), top.width / 2);
        const RectPair parts = SplitRectAcross(top, width, gap);
        authorRect = parts.first;
        tagsRect = parts.second;
    }
    CreateOrPlaceItem(first, author_, author, authorRect);
    CreateOrPlaceItem(first, tags_, tags, tagsRect);
    CreateOrPlaceItem(first, level_, level, cells.NextCell());
    CreateOrPlaceItem(first, description_, GetEntries().FindParameter("preset_description"), rest);
}

}  // namespace nfgui
