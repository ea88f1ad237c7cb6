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

    // Buttons that would be narrower go into more rows, or become a list or a drop list.
    struct LeastCell {
        int width;  // at 96 dpi
        float aspect;
    };

    CWindowSelector(CWindowContext& context, LeastCell least, Handlers handlers);

    void Show(CSelectorItemList* list, const Rect& rect);  // nothing without a list or room; presents nothing
    void Hide() { selector_->Close(); }
    void Step(int notches) { selector_->Step(notches, true); }

private:
    bool OnControlNotify(CControlNotify& notify) override;

    const Handlers handlers_;
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
};

}  // namespace nfgui
