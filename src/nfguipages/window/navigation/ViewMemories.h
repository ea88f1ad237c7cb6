#pragma once

#include <array>
#include <memory>
#include <utility>

#include "nfguilib/controls/SplitHandle.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/window/navigation/WindowSelector.h"

namespace nfgui {

// The view memories as far as the window keeps them: the strip of buttons that chooses one, and the two splits, whose
// places each memory remembers. What the displays show in each is theirs to keep.
class CViewMemories : private CWindowMessageCallback {
public:
    // `onRecall` hears that the operator has chosen another one.
    CViewMemories(CWindowContext& context, std::function<void(int memory)> onRecall);

    int GetCurrent() const;

    // Fits the splits to a window of that size; before their heights are asked for.
    void SetWindowSize(Size window);
    int GetDisplayHeight() const;
    int GetMenuHeight() const { return splits_[kMenu]->GetPosition(); }

    void Place();  // in the window's present regions

    // True once after a split was dragged, in a window that follows them at its own slow pace.
    bool TakeSplitMoved() { return std::exchange(isSplitMoved_, false); }

private:
    enum Split { kDisplays, kMenu, kSplitCount };

    CVirtualPreset_item* GetSplitItem(int split) const;
    void LoadSplits();
    void OnChosen();
    void PlaceSplit(int split, const Rect& rect);
    bool OnControlNotify(CControlNotify& notify) override;

    CWindowContext& context_;
    const std::function<void(int memory)> onRecall_;
    CSelectorItemList list_;
    CVoDivSelectorUserdataMgr ties_;
    CWindowSelector selector_;
    std::array<std::unique_ptr<CSplitHandle>, kSplitCount> splits_;
    Size window_;
    int menuHeightAtPress_ = 0;
    bool isSplitMoved_ = false;
};

}  // namespace nfgui
