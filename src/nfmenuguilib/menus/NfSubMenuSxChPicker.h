#pragma once

#include <atomic>

#include "newframeworklib/holdings/NfSxSrcList.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/services/picker/SxChList.h"
#include "nfguipages/services/picker/SxReceiver.h"
#include "nfmenuguilib/menus/MenuRows.h"

namespace nfgui {

// "Channel List": the sources that are advertised for an audio-over-IP input. It has one child for each line of the
// screen, and the sources scroll through these as a ring. The source under the cursor keeps its line while others come
// and go. A placeholder that names no usable input gives an empty menu.
class CNfSubMenuSxChPicker : public CNfMenuFolder, private CNfSxSrcListClient {
public:
    CNfSubMenuSxChPicker(CNfObjectServer& tree, const CNfParameter& placeholder);
    ~CNfSubMenuSxChPicker() override { StopListening(); }

    bool ShowsTitleLine() const override { return false; }
    bool GetScrollRange(int& first, int& total) const override;
    void OnEnter() override;
    void OnLeave() override;

private:
    class CSxChPickerSubItem;

    bool IsValid() const { return receiver_.GetSources() && receivedGroup_ && channel_ && take_; }
    bool FitsOnScreen() const { return sourceCount_ <= GetChildCount(); }
    int WrapIndex(int index) const;
    const CNfSxSrcItem* GetSourceOnLine(int line) const;  // null on a spare line
    CNfMenuLineContent DescribeLine(int line) const;

    void CopySources();
    void OnSxSrcListChanged(const CNfSxSrcNotification& notification) override;  // on the link's thread
    void FollowSources();
    void FollowParameter(const CNfParameter& parameter);
    void StopListening();

    void Scroll(int sources);
    void Page(int steps);
    void Take(int line, bool byCommand);

    const CSxReceiver receiver_;
    CNfParameter* const receivedGroup_;
    CNfParameter* const channel_;
    CNfParameter* const take_;

    CSxChList sources_;  // a copy, which changes on the GUI thread only
    int sourceCount_ = 0;
    int firstSource_ = 0;          // on the first line
    uint32_t currentChannel_ = 0;  // the engine's, or the one taken last
    std::atomic<bool> isCopyStale_{false};
    CGuiRelay relay_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
