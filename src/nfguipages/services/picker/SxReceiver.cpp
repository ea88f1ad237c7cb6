#include "nfguipages/services/picker/SxReceiver.h"

#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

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

CSxReceiver::CSxReceiver(CNfObjectServer& tree, const CNfParameter& placeholder)
    : tree_(tree),
      placeholder_(placeholder),
      id_(GetOptionString(placeholder.GetOptionText(), "id")),
      streamType_(ReadStreamType(placeholder.GetOptionText())) {
    if (streamType_ < tree.GetSxSrcListCount()) sources_ = tree.GetSxSrcList(streamType_);
}

CNfParameter* CSxReceiver::FindParameter(const char* suffix) const {
    return id_.empty() ? nullptr
                       : tree_.FindParameter(placeholder_.instance, placeholder_.core, (id_ + suffix).c_str());
}

std::string CSxReceiver::Describe(const CNfSxSrcItem& source) const {
    return GetChannelText(source) + " - " + source.name + " @ " + source.device;
}

// The number of a group in another type's block would lead the engine to a different stream.
std::string CSxReceiver::GetChannelText(const CNfSxSrcItem& source) const {
    const bool readsBack =
        source.channel >> 16 == GetNumberedGroups(streamType_) || source.numberText.starts_with("To:");
    return readsBack ? source.numberText : FormatIpAddress(source.channel);
}

uint32_t CSxReceiver::FindChannel(const std::string& text) const {
    const std::string entered = CutAtChar(CutAtChar(TrimmedCopy(text), ' '), ',');
    const uint32_t address = ParseIpAddressMask(CutAtChar(entered, ':'));
    const CGrabSimpleMutex guard(sources_->GetLock(), "CSxReceiver::FindChannel");
    for (int i = 0; const CNfSxSrcItem* const source = sources_->GetItem(i); ++i) {
        if (source->channel == address || EqualNoCase(GetChannelText(*source), entered)) return source->channel;
    }
    return 0;
}

}  // namespace nfgui
