#include "nfguipages/window/navigation/WindowSelector.h"

#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {

CWindowSelector::CWindowSelector(CWindowContext& context, LeastCell least, Handlers handlers)
    : handlers_(std::move(handlers)) {
    CSelectorParams& params = selector_->defaultParams;
    context.pageSettings.SetupChoiceParams(params);
    params.manager = &context.GetManager();
    params.notifyTarget = this;
    params.elementId = context.GetButtonElement();
    params.frameStyle = Element::Plain;  // a drop list stands where there is least room
    params.minGridCell.width = CDPI::Scaled(least.width);
    params.minGridAspect = least.aspect;
}

void CWindowSelector::Show(CSelectorItemList* list, const Rect& rect) {
    if (!list || list->items.empty() || rect.IsEmpty()) return Hide();
    selector_->defaultParams.rect = rect;
    selector_->Update(*list, false);
}

bool CWindowSelector::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_SELECTIONMADE) handlers_.onChosen();
    COnlineHelpContent* const answer = notify.kind == CN_HELP ? notify.data.As<COnlineHelpContent>() : nullptr;
    return answer && handlers_.onHelp(static_cast<int>(notify.secondValue), *answer);
}

}  // namespace nfgui
