#include "nfguipages/displays/sources/PageSelector.h"

#include <algorithm>
#include <utility>

#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/base/VoDivPageSettings.h"
#include "nfguipages/displays/RestoreGround.h"

namespace nfgui {
namespace {

constexpr int kTallestRow = 36, kTallestTouchRow = 60;
constexpr int kWidestMenu = 800;

}  // namespace

void CPageSelector::Init(CVirtualWindowManager& window, const CVoDivPageSettings& settings,
                         CWindowMessageCallback& owner, Rows rows) {
    CSelectorParams& params = selector_->defaultParams;
    settings.SetupChoiceParams(params);
    params.manager = &window;
    params.notifyTarget = &owner;
    params.elementId = Element::Key;
    params.frameStyle = Element::FlatKey;
    params.gridAllowed = false;
    params.shrinkListTexts = true;
    if (rows == Rows::FillTheRoom) return;
    tallestRow_ = CDPI::Scaled(settings.touch ? kTallestTouchRow : kTallestRow);
    // Rows grow for the finger, but the columns stay narrow.
    if (settings.touch)
        params.listTypeFace = window.GetSkin()->GetTypeFace(TypeFaceKind::kCaption, CDPI::Scaled(kTallestRow));
}

void CPageSelector::BecomeDropList() {
    CSelectorParams& params = selector_->defaultParams;
    params.listAllowed = false;
    params.elementId = Element::Button;
    params.frameStyle = Element::Plain;
    params.maxMenuWidth = CDPI::Scaled(kWidestMenu);
}

void CPageSelector::Show(CSelectorItemList* list, bool present) {
    CSelectorParams& params = selector_->defaultParams;
    const int rows = list ? static_cast<int>(list->items.size()) : 0;
    const Rect place = {room_.x, room_.y, room_.width,
                        std::min(room_.height, rows * tallestRow_.value_or(room_.height))};
    const Rect before = std::exchange(params.rect, place);
    if (place != before) {
        selector_->Close();
        RestoreGround(*params.manager, before.Intersection(room_));
    }
    list_ = place.IsEmpty() ? nullptr : list;
    if (list_) selector_->Update(*list_, false);
    if (present) params.manager->PresentRect(room_);
}

const CSelectorItem* CPageSelector::GetItemOf(const CControlNotify& notify) const {
    return list_ && IsSenderOf(notify) ? list_->GetItem(static_cast<int>(notify.secondValue)) : nullptr;
}

}  // namespace nfgui
