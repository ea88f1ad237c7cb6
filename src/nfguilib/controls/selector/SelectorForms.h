#pragma once

#include <memory>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/controls/selector/SelectorItemList.h"
#include "nfguilib/controls/selector/SelectorParams.h"

// The three forms that a selector takes. Each owns its controls, which report to the selector.
namespace nfgui {

enum class SelectorMode { None = 0, Buttons = 1, DropList = 2, List = 3 };

class CSelectorForm {
public:
    struct Content {
        const CSelectorItemList& list;
        const CSelectorParams& params;
        CSelectorState state;
        bool haveItemsChanged;
    };

    static std::unique_ptr<CSelectorForm> Make(SelectorMode mode, CUiControlBase& selector);  // null for None
    virtual ~CSelectorForm() = default;

    virtual void Update(const Content& content) = 0;  // creates, places and draws
    virtual void Select(int index, bool present) = 0;
    virtual void Present() = 0;
    virtual bool Step(int /*delta*/) { return false; }  // true when the form steps by itself
    virtual int IndexOfHelp(const CControlNotify& query) = 0;
};

}  // namespace nfgui
