#pragma once

#include <functional>

#include "nfguilib/graphics/Drawing.h"
#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

class CVirtualWindowManager;

// A red bar along the top of a window, in every view of it, for as long as the engine says that no programme reaches
// the transmitter, or says nothing at all. It tells the reason in the engine's words.
class COffAirBar {
public:
    // The handler is called when the bar comes, goes or has another text: the window is laid out anew.
    COffAirBar(CVirtualWindowManager& window, CNfObjectServer& engine, std::function<void()> onChange);

    int GetHeight() const;      // 0 while the programme is on the air
    void TakeRoom(Rect& area);  // off its top, and draws into the window's ground
    bool Contains(Point inWindow) const { return GetHeight() > 0 && place_.Contains(inWindow); }

private:
    void OnNotice();
    CStringAbbr GetText() const;  // empty while the programme is on the air

    CVirtualWindowManager& window_;
    CNfParameter* const noAnswer_;  // of the link
    CNfParameter* const error_;     // null when the engine has none
    const std::function<void()> onChange_;
    CStringAbbr text_;
    Rect place_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
