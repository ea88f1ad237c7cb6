#include "nfguipages/services/picker/VoDivSxChPicker.h"

#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguipages/items/controls/ItemControls.h"
#include "nfguipages/services/StandIns.h"

namespace nfgui {
namespace {

constexpr int kSurroundChannels = 8;

// -1 for an input without channels.
int ReadStreamType(const std::string& options) {
    if (const int type = GetOptionInt(options, "type", -1); type >= 0) return type;
    const int channels = GetOptionInt(options, "nc", 2);
    if (channels == 0) return -1;
    return channels == kSurroundChannels ? CNfSxSrcList::Surround : CNfSxSrcList::Standard;
}

// The upper half of the multicast groups that an input of this type means by a bare number.
uint32_t GetNumberedGroups(int streamType) {
    return streamType == CNfSxSrcList::Standard ? 0xEFC0 : streamType == CNfSxSrcList::Surround ? 0xEFC4 : 0xEFC8;
}

}  // namespace

CVoDivSxChPicker::CVoDivSxChPicker(CNfObjectServer& tree, const CNfParameter& placeholder, OpenChannelPicker open)
    : title_(placeholder.sectionTitle.first.IsEmpty() ? placeholder.groupTitle.first : placeholder.sectionTitle.first),
      watch_(
          [this, open = std::move(open)](CNfParameter&, int kind) {
              if (kind == NfKind::Command) open(*this);
          },
          "CVoDivSxChPicker") {
    const std::string options = placeholder.GetOptionText();
    const std::string id = GetOptionString(options, "id");
    streamType_ = ReadStreamType(options);
    if (streamType_ < tree.GetSxSrcListCount()) sources_ = tree.GetSxSrcList(streamType_);
    edit_ = tree.FindParameter(placeholder.instance, placeholder.core, (id + "_ch_edit").c_str());
    take_ = tree.FindParameter(placeholder.instance, placeholder.core, (id + "_take").c_str());

    if (sources_ && !id.empty() && edit_ && take_) {
        button_ = MakeStandInButton(placeholder, "sx_chpicker_" + id, MakeTitle("Channel List"));
        watch_.Watch(button_.get());
    } else {
        button_ = MakeStandInLabel(placeholder, FormatString("sx_chpicker_error_%p", static_cast<void*>(this)),
                                   MakeTitle("Channel List Unavailable"));
    }
}

CVoDivSxChPicker::~CVoDivSxChPicker() = default;

bool CVoDivSxChPicker::TakeNeedsConfirmation() const {
    return !take_ || take_->confirmMode == kConfirmAlways;
}

CSxChPickerParams CVoDivSxChPicker::MakePickerParams() {
    CStringAbbr title = MakeTitle("Sonaplex Channels|SX Channels|SX Ch");
    title.StringAbbrCat_IfNotEmpty(title_.SingleLineOnly(), " - ");
    return {.title = title,
            .callback = this,
            .sources = sources_,
            .initialChannel = FindEnteredChannel(),
            .offersImmediateTake = !TakeNeedsConfirmation()};
}

// The number of a group in another type's block would lead the engine to a different stream.
std::string CVoDivSxChPicker::GetChannelText(const CNfSxSrcItem& source) const {
    const bool readsBack =
        source.channel >> 16 == GetNumberedGroups(streamType_) || source.numberText.starts_with("To:");
    return readsBack ? source.numberText : FormatIpAddress(source.channel);
}

uint32_t CVoDivSxChPicker::FindEnteredChannel() const {
    const std::string entered = CutAtChar(CutAtChar(TrimmedCopy(edit_->GetValueText()), ' '), ',');
    const uint32_t address = ParseIpAddressMask(CutAtChar(entered, ':'));
    const CGrabSimpleMutex guard(sources_->GetLock(), "FindEnteredChannel");
    for (int i = 0; const CNfSxSrcItem* const source = sources_->GetItem(i); ++i) {
        if (source->channel == address || EqualNoCase(GetChannelText(*source), entered)) return source->channel;
    }
    return 0;
}

void CVoDivSxChPicker::OnChannelPicked(const CNfSxSrcItem& source, bool immediate) {
    const std::string channel = GetChannelText(source);
    if (immediate) {
        take_->TriggerCommand(&watch_, ("ch=" + channel).c_str());
    } else {
        edit_->SetValueText(&watch_, channel + " - " + source.name + " @ " + source.device, NF_CLIENT);
    }
    DebugPrintf("PICK SRC %s\n", source.name.c_str());
}

}  // namespace nfgui
