#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "nfguilib/controls/selector/SelectorItemList.h"
#include "nfguipages/pages/builder/VoDivPageBuilder.h"

// The tree as the main window offers it: instances, their cores, each core's adjustment levels, and each level's page
// descriptions. Every node has the list from which one of its children is chosen, and the page that shows this list
// in tree navigation. Nodes never move, since selectors and settings point at their lists. Look-ups answer null where
// nothing is selected.
namespace nfgui {

struct CVoDiv_corehandler_adjustmentlevel {
    CVoDivPageBuilder* GetPage(int index) const;
    CVoDivPageBuilder* GetCurrentPage() const;
    int FindPage(PageKind kind) const;  // -1: none

    std::vector<std::shared_ptr<CVoDivPageBuilder>> pages;  // some belong to several levels
    int firstPage = -1;                                     // the one on which the level is chosen
    CSelectorItemList pageList;
    std::unique_ptr<CVoDivPageBuilder> selectorPage;

    // --- Idle: no program shows these ---
    std::unique_ptr<CVoDivPageBuilder> master, minimal;  // all parameters on one page; those with a priority
};

struct CVoDiv_corehandler {
    CVoDiv_corehandler_adjustmentlevel* GetAdjustmentLevel(int index);
    CVoDiv_corehandler_adjustmentlevel* GetCurrentAdjustmentLevel();

    // Selects in the level that is current now the page that was selected in the last one.
    void ReselectPageAfterLevelChange();

    CNfCoreDescriptor* descriptor = nullptr;
    bool isLocal = false;         // not the engine's
    bool isAccessDenied = false;  // to its presets
    std::deque<CVoDiv_corehandler_adjustmentlevel> levels;
    CVoDiv_corehandler_adjustmentlevel* lastLevel = nullptr;
};

struct CVoDiv_instancehandler {
    CVoDiv_corehandler* GetCore(int index);
    CVoDiv_corehandler* GetCurrentCore();

    int number = 0;  // in the tree
    CStringAbbr title;
    bool isLocal = false;
    std::deque<CVoDiv_corehandler> cores;
    CSelectorItemList coreList;
    std::unique_ptr<CVoDivPageBuilder> selectorPage;
};

struct CVoDiv_instancehandlerlist {
    CVoDiv_instancehandler* GetInstance(int index);
    CVoDiv_instancehandler* GetCurrentInstance();
    CVoDiv_corehandler* GetCurrentCore();
    CVoDiv_corehandler_adjustmentlevel* GetCurrentAdjustmentLevel();
    CVoDivPageBuilder* GetCurrentPage();

    // The vis list that belongs to what the operator looks at; `remembered` where nothing names one.
    int GetCurrentDisplayIndex(int remembered);

    template <class Visit>
    void ForEachCore(Visit visit) {
        for (CVoDiv_instancehandler& instance : instances) {
            for (CVoDiv_corehandler& core : instance.cores) visit(instance, core);
        }
    }

    std::deque<CVoDiv_instancehandler> instances;
    CSelectorItemList instanceList;
    std::unique_ptr<CVoDivPageBuilder> selectorPage;
};

int GetSelection(const CSelectorItemList& list);  // -1: none
void SetSelection(CSelectorItemList& list, int index);
void AddSelectorItem(CSelectorItemList& list, const CStringAbbr& title);  // its value is its index

}  // namespace nfgui
