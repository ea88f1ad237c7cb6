#pragma once

#include <functional>
#include <memory>
#include <string>

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/services/picker/SxChPicker.h"
#include "nfguipages/services/picker/SxReceiver.h"

namespace nfgui {

// The button "Channel List" of one audio-over-IP input, and what becomes of the source that is picked there: it is
// entered as the input's channel, or taken at once. A placeholder that names no usable input gives a label instead.
class CVoDivSxChPicker final : public CSxChPickerCallback {
public:
    using OpenChannelPicker = std::function<void(CVoDivSxChPicker& button)>;

    CVoDivSxChPicker(CNfObjectServer& tree, const CNfParameter& placeholder, OpenChannelPicker open);
    ~CVoDivSxChPicker();

    CNfParameter* GetParameter() const { return button_.get(); }

    CSxChPickerParams MakePickerParams();  // all that does not depend on the main window
    void OnChannelPicked(const CNfSxSrcItem& source, bool immediate) override;

private:
    bool TakeNeedsConfirmation() const;

    const CStringAbbr title_;
    const CSxReceiver receiver_;
    CNfParameter* const edit_;
    CNfParameter* const take_;
    std::unique_ptr<CNfParameter> button_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
