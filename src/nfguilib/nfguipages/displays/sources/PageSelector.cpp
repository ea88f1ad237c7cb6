#include "nfguipages/displays/sources/PageSelector.h"

#include "nfguipages/base/VoDivPageSettings.h"
#include "nfguipages/displays/RestoreGround.h"

namespace nfgui {

void CPageSelector::Init(CVirtualWindowManager& window, const CVoDivPageSettings& settings,
                         CWindowMessageCallback& owner) {
    CSelectorParams& params = selector_->defaultParams;
    settings.SetupChoiceParams(params);
    params.manager = &window;
    params.notifyTarget = &owner;
    params.elementId = Element::Key;
    params.frameStyle = Element::FlatKey;
    params.gridAllowed = false;
    params.shrinkListTexts = true;
}

void CPageSelector::Show(CSelectorItemList* list, bool present) {
    const CSelectorParams& params = selector_->defaultParams;
    const bool wasShown = list_ != nullptr;
    list_ = list && !list->items.empty() && !params.rect.IsEmpty() ? list : nullptr;
    if (list_) return selector_->Update(*list_, present);
    selector_->Close();
    if (!wasShown || !present) return;
    RestoreGround(*params.manager, params.rect);
    params.manager->PresentRect(params.rect);
}

const CSelectorItem* CPageSelector::GetItemOf(const CControlNotify& notify) const {
    return list_ && IsSenderOf(notify) ? list_->GetItem(static_cast<int>(notify.secondValue)) : nullptr;
}

}  // namespace nfgui
