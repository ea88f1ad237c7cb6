#pragma once

#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioSet.h"

class CNfModelHoldings;

// Audio sets under one title. The tree's master list has all sets of the tree and owns them; the others, one for each
// list number of the builder's context, refer to its sets. A list outside a tree only refers to sets, too.
//
// Lists are complete when the tree is finalised and may then be read on any thread.
class CNfAudioList {
public:
    CNfAudioList() = default;
    CNfAudioList(CNfModelHoldings* holdings, int number);  // for the holdings; -1: the master list
    CNfAudioList(const CNfAudioList&) = delete;
    CNfAudioList& operator=(const CNfAudioList&) = delete;

    // Null, with a log line, once the tree is finalised.
    CNfAudioSet* CreateAudioSet(const CNfAudioSetDescription& description);

    void AddSet(CNfAudioSet* set);  // refers to it
    void RemoveAllSets();           // on the master list: from all lists, and destroys them

    int GetCount() const { return static_cast<int>(sets_.size()); }
    CNfAudioSet* GetAudioSet(int index) const;         // null out of range
    CNfAudioSet* FindAudioSet(const char* key) const;  // ignores case
    bool HasKind(int kind) const;
    int GetNumber() const { return number_; }

    CStringAbbr GetTitle() const;
    void SetTitle(const CStringAbbr& title);  // of a list in a tree: CNfObjectServer::UpdateAudioListTitle

    std::string name;        // begins the keys of its sets
    bool noInputs = false;   // has no inputs
    bool excluded = false;   // its sets cannot be chosen as a source
    bool createSets = true;  // blocks may create monitor sets in it

    // --- Idle: no program switches these on ---
    CNfAudioSet* CreateLinkedSet(CNfAudioSet* source);  // shows the channels of the source once more

private:
    friend class CNfModelHoldings;
    CNfAudioSet* Create(CNfAudioSetDescription description);  // with its final key
    void Finalize();
    int GroupNumber(const std::string& identifier);

    CNfModelHoldings* const holdings_ = nullptr;
    const int number_ = -1;
    CStringAbbr title_ = MakeTitle("Untitled Audio List");
    std::vector<CNfAudioSet*> sets_;
    bool isFinalized_ = false;

    // Of the master list.
    std::vector<std::unique_ptr<CNfAudioSet>> owned_;
    std::vector<std::string> groups_;  // identifiers; the position is the group's number
};
