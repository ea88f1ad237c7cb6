#pragma once

#include <functional>

#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

// Tells an item, on the GUI thread, when a parameter has changed in a way that shows on a line.
class CNfMenuAsync {
public:
    explicit CNfMenuAsync(std::function<void()> onParameterChangedInGui);

    void Subscribe(CNfParameter* parameter) { watch_.Watch(parameter); }  // null is ignored
    void Unsubscribe() { watch_.Stop(); }
    CNfParameterCallback* AsSender() { return &watch_; }  // a change made in its name is not reported

private:
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
