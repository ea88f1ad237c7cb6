#include "nfguipages/services/picker/VoDivSxChPicker.h"

#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguipages/items/controls/ItemControls.h"
#include "nfguipages/services/StandIns.h"

namespace nfgui {

CVoDivSxChPicker::CVoDivSxChPicker(CNfObjectServer& tree, const CNfParameter& placeholder, OpenChannelPicker open)
    : title_(placeholder.sectionTitle.first.IsEmpty() ? placeholder.groupTitle.first : placeholder.sectionTitle.first),
      receiver_(tree, placeholder),
      edit_(receiver_.FindParameter("_ch_edit")),
      take_(receiver_.FindParameter("_take")),
      watch_(
          [this, open = std::move(open)](CNfParameter&, int kind) {
              if (kind == NfKind::Command) open(*this);
          },
          "CVoDivSxChPicker") {
    const std::string& id = receiver_.GetId();
    if (receiver_.GetSources() && edit_ && take_) {
        button_ = MakeStandInButton(placeholder, "sx_chpicker_" + id, MakeTitle("Channel List"));
        watch_.Watch(button_.get());
    } else {
        button_ = MakeStandInLabel(placeholder, FormatString("sx_chpicker_error_%p", static_cast<void*>(this)),
                                   MakeTitle("Channel List Unavailable"));
    }
}

CVoDivSxChPicker::~CVoDivSxChPicker() = default;

bool CVoDivSxChPicker::TakeNeedsConfirmation() const {
    return !take_ || take_->confirmMode == kNfConfirmAlways;
}

CSxChPickerParams CVoDivSxChPicker::MakePickerParams() {
    CStringAbbr title = MakeTitle("Sonaplex Channels|SX Channels|SX Ch");
    title.StringAbbrCat_IfNotEmpty(title_.SingleLineOnly(), " - ");
    return {.title = title,
            .callback = this,
            .sources = receiver_.GetSources(),
            .initialChannel = receiver_.FindChannel(edit_->GetValueText()),
            .offersImmediateTake = !TakeNeedsConfirmation()};
}

void CVoDivSxChPicker::OnChannelPicked(const CNfSxSrcItem& source, bool immediate) {
    if (immediate) {
        take_->TriggerCommand(&watch_, ("ch=" + receiver_.GetChannelText(source)).c_str());
    } else {
        edit_->SetValueText(&watch_, receiver_.Describe(source), NF_CLIENT);
    }
    DebugPrintf("PICK SRC %s\n", source.name.c_str());
}

}  // namespace nfgui
