#include "newframeworklib/tree/base/NfProductInfo.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

constexpr size_t kMaxUserNames = 32;

struct ProductText {
    int tag;
    std::string CNfProductInfo::*field;
};
constexpr ProductText kTexts[] = {
    {NfProductTag::HostName, &CNfProductInfo::hostName},
    {NfProductTag::Version, &CNfProductInfo::version},
    {NfProductTag::MainAdapter, &CNfProductInfo::mainAdapterText},
    {NfProductTag::AudioAdapter, &CNfProductInfo::audioAdapterText},
    {NfProductTag::IdentityName, &CNfProductInfo::identityName},
    {NfProductTag::Platform, &CNfProductInfo::platformText},
};

struct ProductNumber {
    int tag;
    int32_t CNfProductInfo::*field;
};
constexpr ProductNumber kInts[] = {
    {NfProductTag::ParameterCount, &CNfProductInfo::parameterCount},
    {NfProductTag::CoreCount, &CNfProductInfo::coreCount},
    {NfProductTag::InstanceCount, &CNfProductInfo::instanceCount},
    {NfProductTag::VisCount, &CNfProductInfo::visCount},
    {NfProductTag::MonitorBufferLimit, &CNfProductInfo::monitorBufferLimit},
    {NfProductTag::ProductCode, &CNfProductInfo::productCode},
    {NfProductTag::Skin, &CNfProductInfo::skin},
    {NfProductTag::FileRecorderCount, &CNfProductInfo::fileRecorderCount},
    {NfProductTag::MaxRemoteDisplays, &CNfProductInfo::maxRemoteDisplays},
    {NfProductTag::MinRemoteDisplays, &CNfProductInfo::minRemoteDisplays},
    {NfProductTag::MaxLocalDisplays, &CNfProductInfo::maxLocalDisplays},
    {NfProductTag::MinLocalDisplays, &CNfProductInfo::minLocalDisplays},
    {NfProductTag::MeterDelayLimit, &CNfProductInfo::meterDelayLimit},
    {NfProductTag::ProductInfoValue, &CNfProductInfo::productInfoValue},
};

struct WordField {
    int tag;
    uint32_t CNfProductInfo::*field;
};
constexpr WordField kWords[] = {
    {NfProductTag::Flags, &CNfProductInfo::flags},
    {NfProductTag::AudioOutBits, &CNfProductInfo::audioOutBits},
    {NfProductTag::MicrophoneBits, &CNfProductInfo::microphoneBits},
    {NfProductTag::FrontPanelProcessorMask, &CNfProductInfo::frontPanelProcessorMask},
};

bool ReadTitle(const CSerialize& in, CStringAbbr& title) {
    return NfRead(in.GetBlobData(), in.GetBlobLength(), title);
}

bool ReadBlobItem(const CSerialize& in, CNfProductInfo& info) {
    switch (in.GetId()) {
        case NfProductTag::ProductName:
            return ReadTitle(in, info.productName);
        case NfProductTag::ModelTitle:
            return ReadTitle(in, info.modelTitle);
        case NfProductTag::UserName:
            return info.userNames.size() < kMaxUserNames && ReadTitle(in, info.userNames.emplace_back());
        default:
            return true;
    }
}

void ReadIntItem(const CSerialize& in, CNfProductInfo& info) {
    const int32_t value = in.GetInteger();
    for (const ProductNumber& item : kInts) {
        if (item.tag == in.GetId()) info.*item.field = value;
    }
    for (const WordField& item : kWords) {
        if (item.tag == in.GetId()) info.*item.field = static_cast<uint32_t>(value);
    }
    if (in.GetId() == NfProductTag::MpxMonitor) info.mpxMonitor = static_cast<uint8_t>(value);
    if (in.GetId() == NfProductTag::DisplayOptions) {
        info.displayOption1 = static_cast<uint8_t>(value);
        info.displayOption2 = static_cast<uint8_t>(value >> 8);
        info.headerOption = static_cast<uint8_t>(value >> 16);
    }
}

}  // namespace

void NfWrite(CSerialize& out, const CNfProductInfo& info) {
    CSerialize title;
    out.Clear();
    NfWrite(title, info.productName);
    out.AddSerialize(NfProductTag::ProductName, title);
    for (const ProductText& item : kTexts) out.AddString(item.tag, info.*item.field);
    NfWrite(title, info.modelTitle);
    out.AddSerialize(NfProductTag::ModelTitle, title);
    for (const CStringAbbr& name : info.userNames) {
        NfWrite(title, name);
        out.AddSerialize(NfProductTag::UserName, title);
    }
    for (const ProductNumber& item : kInts) out.AddInt32(item.tag, info.*item.field);
    for (const WordField& item : kWords) out.AddInt32(item.tag, static_cast<int32_t>(info.*item.field));
    out.AddInt32(NfProductTag::MpxMonitor, info.mpxMonitor);
    out.AddInt32(NfProductTag::DisplayOptions,
                 info.displayOption1 | info.displayOption2 << 8 | info.headerOption << 16);
}

bool NfRead(const void* bytes, int size, CNfProductInfo& info) {
    CNfProductInfo read;
    const bool isSound = NfForEachItem(bytes, size, [&](const CSerialize& in) {
        if (IsBlob(in)) return ReadBlobItem(in, read);
        if (IsInteger(in)) ReadIntItem(in, read);
        for (const ProductText& item : kTexts) {
            if (IsString(in) && item.tag == in.GetId()) read.*item.field = in.GetString();
        }
        return true;
    });
    if (isSound) info = read;
    return isSound;
}
