#include "newframeworklib/vis/meters/NfMeterData.h"

#include <algorithm>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

std::shared_ptr<CNfMeterDataItemExt> CreateExt(uint16_t kind) {
    const int family = kind >> 12;
    if (family < 4) return nullptr;
    if (family <= 7) return std::make_shared<CNfMeterDataItemExt_DWORD>();
    if (family == 15) return std::make_shared<CNfMeterDataItemExt_StringAbbr>();
    return std::make_shared<CNfMeterDataItemExt_Data>();
}

}  // namespace

std::shared_ptr<CNfMeterDataItemExt> CNfMeterDataItemExt_DWORD::Clone() const {
    return std::make_shared<CNfMeterDataItemExt_DWORD>(*this);
}
bool CNfMeterDataItemExt_DWORD::Equals(const CNfMeterDataItemExt& other) const {
    const auto* const same = dynamic_cast<const CNfMeterDataItemExt_DWORD*>(&other);
    return same && same->value == value;
}

std::shared_ptr<CNfMeterDataItemExt> CNfMeterDataItemExt_Data::Clone() const {
    return std::make_shared<CNfMeterDataItemExt_Data>(*this);
}
bool CNfMeterDataItemExt_Data::Equals(const CNfMeterDataItemExt& other) const {
    const auto* const same = dynamic_cast<const CNfMeterDataItemExt_Data*>(&other);
    return same && same->bytes == bytes;
}

std::shared_ptr<CNfMeterDataItemExt> CNfMeterDataItemExt_StringAbbr::Clone() const {
    return std::make_shared<CNfMeterDataItemExt_StringAbbr>(*this);
}
bool CNfMeterDataItemExt_StringAbbr::Equals(const CNfMeterDataItemExt& other) const {
    const auto* const same = dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(&other);
    return same && SameText(same->text, text);
}

CNfMeterDataItemExt* CNfMeterDataItem::GetOrCreateExt() {
    std::shared_ptr<CNfMeterDataItemExt> own = ext_ ? ext_->Clone() : CreateExt(kind);
    CNfMeterDataItemExt* const result = own.get();
    ext_ = std::move(own);
    return result;
}

std::string NfMeterTraits::GetHelpName() const {
    return helpName.empty() ? MakeSafeFileNameLower(name) : helpName;
}

void CNfMeterLayoutCell::SetPosition(int l, int t, int r, int b) {
    left = l;
    top = t;
    right = r;
    bottom = b;
}

const CNfMeterLayoutGrid* CNfMeterLayoutGridManager::FindGrid(int width, int height, bool frontPanel) const {
    const float ratio = height > 0 ? static_cast<float>(width) / static_cast<float>(height) : 0.0F;
    const auto found = std::ranges::find_if(grids, [&](const CNfMeterLayoutGrid& grid) {
        return (frontPanel ? grid.frontPanelUse : grid.displayUse) && width >= grid.minWidth &&
               width <= grid.maxWidth && height >= grid.minHeight && height <= grid.maxHeight &&
               ratio >= grid.minRatio && ratio <= grid.maxRatio;
    });
    return found != grids.end() ? &*found : nullptr;
}
