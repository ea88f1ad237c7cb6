#pragma once

#include <memory>

#include "nfguilib/frames/PageLayout.h"
#include "nfguipages/items/VoDivItem.h"

class CNfParameterList;
class CVirtualPreset_SectionContainer;

namespace nfgui {

struct CVoDivPrioritySelectorSetup {
    CPageLayout* layout = nullptr;  // the header's; its item template names the manager
    const CNfParameterList* parameters = nullptr;
    const CVoDivPageSettings* settings = nullptr;
    CVoDivItemCallback* callback = nullptr;
    CVirtualPreset_SectionContainer* section = nullptr;  // keeps the choice
    int index = 0;                                       // of this selector in its row
    int listNumber = 0;                                  // 1: the row of the locked window
    int tag = 0;                                         // of its two layout items
};

// A place in the header that shows one parameter of a list. Where the list has more than the header has places, a
// button stands at its left; the owner of the layout hears that, offers the list and calls Select.
class CVoDivPrioritySelector {
public:
    void Init(const CVoDivPrioritySelectorSetup& setup);

    // Adds its layout items where the layout lacks them, and draws all. An empty rectangle shows nothing.
    void Place(const Rect& rect, bool hasMoreThanShown);
    void Select(int index);  // shows that parameter and remembers it
    void SetEnabled(bool enabled);
    void Reapply();  // draws the item again, after its frame was

    int GetShownIndex() const { return shownIndex_; }  // -1: none
    CVoDivItem* GetItem() const { return item_.get(); }
    bool Owns(const CPageLayoutItem& item) const { return &item == frame_.Get() || &item == button_.Get(); }
    CPageLayoutItem* GetButton() const { return button_; }

private:
    void AddLayoutItems();
    void Show(int index);

    CVoDivPrioritySelectorSetup setup_;
    Watched<CPageLayoutItem> frame_;
    Watched<CPageLayoutItem> button_;
    std::unique_ptr<CVoDivItem> item_;
    Rect itemRect_;  // in the frame
    int selectedIndex_ = 0;
    int shownIndex_ = -1;
    bool isEnabled_ = true;
};

}  // namespace nfgui
