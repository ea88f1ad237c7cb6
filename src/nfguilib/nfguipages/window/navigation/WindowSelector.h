#pragma once

#include <functional>
#include <memory>

#include "nfguilib/controls/selector/Selector.h"

namespace nfgui {

class CWindowContext;

// One of the selectors that stand on the window's plate: instances, cores, pages, view memories.
class CWindowSelector : private CWindowMessageCallback {
public:
    struct Handlers {
        std::function<void()> onChosen;  // by the operator; the list has the selection
        std::function<bool(int index, COnlineHelpContent& answer)> onHelp;
    };

    // Cells narrower than this, at 96 dpi, make a list or a drop list of it.
    CWindowSelector(CWindowContext& context, int leastCellWidth, Handlers handlers);

    void Show(CSelectorItemList* list, const Rect& rect);  // nothing without a list or room; presents nothing
    void Hide() { selector_->Close(); }
    void Step(int notches) { selector_->Step(notches, true); }

private:
    bool OnControlNotify(CControlNotify& notify) override;

    const Handlers handlers_;
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
};

}  // namespace nfgui
