#pragma once

#include <functional>
#include <memory>

class CNfParameter;

namespace nfgui {

class CNfMenuBase;
class CNfMenuDisplay;
struct CVoDivWindowParams;

// Chooses the item for a parameter: by its key where it is a placeholder, else by its control type. It outlives the
// items that it has made.
class CMenuItemFactory {
public:
    CMenuItemFactory(const CVoDivWindowParams& window, CNfMenuDisplay& display, std::function<void()> closeWindow);
    ~CMenuItemFactory();

    std::unique_ptr<CNfMenuBase> MakeItem(CNfParameter& parameter) const;  // null when it gets no line
    void ShowCurrentUser();                                                // after the window's user has changed

private:
    std::unique_ptr<CNfMenuBase> MakeChannelList(const CNfParameter& placeholder) const;
    std::unique_ptr<CNfMenuBase> MakeStandIn(const CNfParameter& placeholder) const;

    const CVoDivWindowParams& window_;
    CNfMenuDisplay& display_;
    const std::function<void()> closeWindow_;
    const std::unique_ptr<CNfParameter> guiVersion_, currentUser_;
};

}  // namespace nfgui
