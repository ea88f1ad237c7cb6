#pragma once

#include <string>
#include <vector>

class CVirtualPreset_item;
class CVirtualPreset_SectionContainer;

namespace nfgui {

struct CSelectorItemList;

// Ties one selection of a list to an item of the settings. It is kept as the identifier of the chosen entry, so it
// survives a list whose order has changed.
class CVoDivSelectorUserdata {
public:
    CVoDivSelectorUserdata(CSelectorItemList& list, int state, CVirtualPreset_item* item)
        : list_(&list), state_(state), item_(item) {}

    void Store() const;
    void Load() const;  // a text that names no entry leaves the selection alone
    bool Serves(const CSelectorItemList& list) const { return list_ == &list; }
    bool IsCurrent() const;

private:
    CSelectorItemList* list_;
    int state_;
    CVirtualPreset_item* item_;
};

// The ties of one window. A list stays at its address while it is bound.
class CVoDivSelectorUserdataMgr {
public:
    // With several states, one for each view memory, the keys get "_mem0" and so on. Stored selections are loaded and
    // missing ones written. Binding a list again replaces its ties.
    void Bind(CSelectorItemList& list, const std::string& key, CVirtualPreset_SectionContainer* section);
    void Unbind(const CSelectorItemList& list);

    void Store(const CSelectorItemList& list) const;  // its current state; after every change of the selection
    void StoreAll() const;                            // of every list

    static std::string GetKey(const std::string& key, int state, int stateCount);

private:
    std::vector<CVoDivSelectorUserdata> ties_;
};

}  // namespace nfgui
