#pragma once

#include <utility>
#include <vector>

// Divides a list of items into groups of nearly equal size and steps through them, for long parameter lists that are
// shown in titled groups ("Bands 1-8").
class CItemSplit {
public:
    virtual ~CItemSplit() = default;

    int groupCount = 0;  // 0: as many as maxGroupSize needs
    int itemCount = 0;
    int splitThreshold = 0;  // without a group count, lists up to this length stay whole
    int maxGroupSize = 0;

    void Recalculate();  // after a change of the settings; begins at the first group

    bool Step();  // goes on by one item; true when the item just passed ended its group
    bool Next();  // the same, one item later: true when the new item begins a group

    int GetFirst() const { return IsInside() ? groups_[groupIndex_].first : 0; }
    int GetLast() const { return IsInside() ? groups_[groupIndex_].second : -1; }
    int GetGroupCount() const { return static_cast<int>(groups_.size()); }

    // --- Idle: no program switches these on ---
    bool NextGroup();

private:
    bool IsInside() const { return groupIndex_ < GetGroupCount(); }

    std::vector<std::pair<int, int>> groups_;  // first and last item
    int groupIndex_ = 0;
    int position_ = 0;
    bool closed_ = false;
};
