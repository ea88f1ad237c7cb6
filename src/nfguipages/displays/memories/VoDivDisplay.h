#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "nfguilib/controls/selector/SelectorItemList.h"

class CNfVis;
class CVirtualPreset_SectionContainer;

namespace nfgui {

class CVoDivDisplayMgr;
class CVoDivDisplaySettings;

// The choice of one display: a category, an instrument in it, and the settings of every instrument. "Current" is what
// the window's current view memory holds.
class CVoDivDisplay {
public:
    CVoDivDisplay(CVoDivDisplayMgr& manager, int index, CVirtualPreset_SectionContainer& section);
    ~CVoDivDisplay();

    CSelectorItemList& GetCategorySet() { return categories_; }  // ends with "Off"
    CSelectorItemList& GetVisSet();                              // of the current category; values index the vis list
    CNfVis* GetCurrentVis();                                     // these two are null while it is off
    CVoDivDisplaySettings* GetCurrentSettings();
    void RecallMemory();

    int GetIndex() const { return index_; }
    CVoDivDisplayMgr& GetManager() const { return manager_; }
    int GetCategoryCount() const { return static_cast<int>(categories_.items.size()); }
    int GetLargestCategorySize() const;

private:
    struct Place {
        int category;
        int position;
    };

    void OfferInstruments();
    void SelectAtStart();
    void ConvertOldLayout();
    void RepairCategories();
    void Select(int memory, std::optional<Place> place);  // none: off
    std::optional<Place> FindPlace(const std::string& identifier) const;
    std::string KeyOf(const std::string& key, int memory) const;

    CVoDivDisplayMgr& manager_;
    const int index_;
    CVirtualPreset_SectionContainer& section_;
    CSelectorItemList categories_;
    std::deque<CSelectorItemList> visSets_;                         // one for each category
    std::vector<std::unique_ptr<CVoDivDisplaySettings>> settings_;  // in the order of the vis list
};

}  // namespace nfgui
