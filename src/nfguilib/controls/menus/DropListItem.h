#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguilib/skins/SkinIds.h"

namespace nfgui {

// An entry of a drop list or menu.
struct CDropListItem {
    bool IsBlank() const { return separator || spacer; }
    bool CanBeChosen() const { return !IsBlank() && !inactive && !grayed; }

    CStringAbbr text;
    CStringAbbr closedText;  // if it has one, the closed drop list shows this
    std::string name;        // a key
    int value = 0;
    intptr_t data = 0;
    Watched<CWindowMessageCallback> callback;  // gets CN_SELECTED in place of the menu's owner
    bool separator = false;
    bool spacer = false;
    bool inactive = false;  // a heading: not even highlighted
    bool grayed = false;
    bool hasIcon = false;
    SkinPicture iconId = SkinPicture::None;
    float iconScale = 1;
    std::string toolTip;
    int index = 0;  // in its list, which sets it
};

// Owns entries, of which one may be the current one. An entry keeps its address while it is in the list.
class CDropListItemList {
public:
    using Items = std::vector<std::unique_ptr<CDropListItem>>;

    CDropListItem& AddItem(const CDropListItem& item);
    CDropListItem& AddItem(const std::string& text, int value = 0);
    void AddSeparator() { AddItem("").separator = true; }
    void DeleteAllItems();

    int GetCount() const { return static_cast<int>(items_.size()); }
    CDropListItem* GetItem(int index) const;               // null when out of range
    int GetCurrentIndex() const { return currentIndex_; }  // -1: none
    CDropListItem* GetCurrentItem() const { return GetItem(currentIndex_); }
    // So many entries on or back from that one, past those that cannot be chosen. `wrap` goes on at the other end.
    int StepFrom(int index, int step, bool wrap) const;

    // They return the new current entry; where nothing is found there is none.
    CDropListItem* SelectItem(CDropListItem* item);
    CDropListItem* SelectIndex(int index) { return SelectItem(GetItem(index)); }
    CDropListItem* SelectByValue(int value) { return SelectItem(FindByValue(value)); }
    CDropListItem* FindByValue(int value) const;  // the first, or null

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    std::unique_ptr<CDropListItem> RemoveLast();
    Items ForgetAll();  // hands the entries over, and keeps the current index
    void TakeItems(CDropListItemList& other);
    void CopyItems(const CDropListItemList& other);

    // The first that matches, or null. Case does not count; a text matches in any of its lengths.
    CDropListItem* FindByName(const std::string& name) const;
    CDropListItem* FindByNamePrefix(const std::string& name, int length) const;
    CDropListItem* FindByText(const std::string& text) const;
    CDropListItem* FindByTextPrefix(const std::string& text, int length) const;
    CDropListItem* FindByData(intptr_t data) const;
    CDropListItem* SelectByName(const std::string& name) { return SelectItem(FindByName(name)); }
    CDropListItem* SelectByNamePrefix(const std::string& name, int n) { return SelectItem(FindByNamePrefix(name, n)); }
    CDropListItem* SelectByText(const std::string& text) { return SelectItem(FindByText(text)); }
    CDropListItem* SelectByTextPrefix(const std::string& text, int n) { return SelectItem(FindByTextPrefix(text, n)); }
    CDropListItem* SelectByData(intptr_t data) { return SelectItem(FindByData(data)); }

private:
    template <class Matches>
    CDropListItem* Find(Matches matches) const;

    Items items_;
    int currentIndex_ = -1;
};

}  // namespace nfgui
