#include "nfguipages/pages/VoDivPage_Message.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {

CNfParameter* CVoDivPage_Message::FindLast(const char* keyPrefix) const {
    CNfParameter* found = nullptr;
    for (const PageBuilderItem& entry : GetEntries()) {
        if (entry.parameter && entry.parameter->key.starts_with(keyPrefix)) found = entry.parameter;
    }
    return found;
}

void CVoDivPage_Message::Layout(const Rect& area, bool first) {
    Rect textRect = area.Shrunk(Insets::All(GetMargin(area)));
    if (CNfParameter* const bottom = FindLast("message_page_bottom")) {
        const int gap = GetSmallMargin(area);
        const RectPair parts = SplitRectDown(textRect, textRect.height - gap - CDPI::Scaled(40), gap);
        CreateOrPlaceItem(first, bottom_, bottom, parts.second);
        textRect = parts.first;
    }
    CreateOrPlaceItem(first, text_, FindLast("message_page_text"), textRect);
}

}  // namespace nfgui
