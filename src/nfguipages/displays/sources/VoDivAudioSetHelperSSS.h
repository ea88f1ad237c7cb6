#pragma once

#include <map>
#include <vector>

#include "nfguilib/controls/selector/SelectorItemList.h"

class CNfAudioSet;
class CVirtualPreset_SectionContainer;

namespace nfgui {

class CVoDivSelectorUserdataMgr;

// The choice of an audio set in two steps: a category, then a set in it. It needs no window. An item of a category has
// the category's number as its value, an item of a set the set's number in the tree.
class CVoDivAudioSetHelperSSS {
public:
    // A set that is not available is listed as disabled, with the reason, unless availability is ignored.
    CSelectorItem& AddSet(CNfAudioSet& set, bool ignoreAvailability);
    // When all sets are in and the lists have their states.
    void ChooseDefaultSets();
    // What the section has stored, in which a category goes by its number or, if it has a title, by name. Names survive
    // a change of the tree.
    void BindByNumber(CVirtualPreset_SectionContainer* section, CVoDivSelectorUserdataMgr& ties);
    void BindByName(CVirtualPreset_SectionContainer* section, CVoDivSelectorUserdataMgr& ties);

    bool SelectSet(int setNumber);  // false when it is not offered
    void RefreshSetTitles();        // and their availability

    CSelectorItemList& GetCategorySet() { return categories_; }
    std::map<int, CSelectorItemList>& GetSetSets() { return sets_; }  // by category number; titled like the category
    CSelectorItemList* GetCurrentSetSet();                            // these three are null without a choice
    const CSelectorItem* GetSelectedSetItem() const;
    CNfAudioSet* GetSelectedSet() const;
    CNfAudioSet* GetSetOf(const CSelectorItem& setItem) const;

private:
    struct Entry {
        CNfAudioSet* set;
        bool ignoresAvailability;
    };

    void Describe(CSelectorItem& item) const;
    static std::string NumberedKey(int category);

    CSelectorItemList categories_;
    std::map<int, CSelectorItemList> sets_;
    std::vector<Entry> entries_;  // by the user data of the items
};

}  // namespace nfgui
