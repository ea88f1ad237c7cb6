#pragma once

#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "nfguilib/controls/list/ListControlItem.h"
#include "nfguilib/controls/list/ListControlParams.h"
#include "nfguilib/skins/SkinRecords.h"

namespace nfgui {

class CListControl;
class CSkinBase;

// Draws the picture of a list control. It keeps the empty frame and what each slot shows, so that one entry can be
// drawn again alone.
class CListPainter {
public:
    struct Entry {
        const CListControlItem_Interface& item;
        int slot;
        Rect rect;
        bool isSelected;
        std::optional<bool> isInSpotlight;  // none while the spotlight does not count
    };

    explicit CListPainter(const CListControl& list);  // outlives the painter

    const CTypeFace* GetTypeFace() const;
    Rect GetInnerArea(Size size) const;

    // Starts a new picture, over that part of the ground.
    void DrawFrame(const CBitmapDC& ground, const Rect& from);
    // False when the slot looks like that already; its text is taken to be the same.
    bool DrawEntry(const Entry& entry);
    const CBitmapDC& GetPicture() const { return picture_; }

private:
    struct EntryDrawState {
        TextColour textColour;
        uint32_t drawFlags;
        bool isFramed;
        bool operator==(const EntryDrawState&) const = default;
    };

    Element GetEntryElement() const;
    bool IsGrey(const Entry& entry) const;
    uint32_t ChooseDrawFlags(const Entry& entry) const;
    TextColourPair ChooseColours(const Entry& entry) const;
    void DrawGround(const Entry& entry, const EntryDrawState& state);
    void DrawIcon(const CListControlItem_Interface& item, const Rect& box);
    void DrawColumns(const CListControlItem_Interface& item, Rect room, TextColourPair colours);

    const CListControl& list_;
    const CSkinBase& skin_;
    const CListControlParams& params_;
    CBitmapDC frame_;
    CBitmapDC picture_;
    std::map<int, EntryDrawState> drawStates_;                             // by slot
    std::map<std::tuple<SkinPicture, int, int, float>, CBitmapDC> icons_;  // by picture, width, height and scale
};

}  // namespace nfgui
