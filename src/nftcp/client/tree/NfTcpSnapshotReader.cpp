#include "nftcp/client/tree/NfTcpSnapshotReader.h"

#include <algorithm>

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/text/KeyValue.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/client/tree/NfTcpMirror.h"
#include "nftcp/protocol/NfTcpProtocol.h"

namespace {

namespace Tag = NfTcpSnapshotTag;

// Far beyond any engine. They keep a few compressed bytes from turning into gigabytes of objects.
constexpr int kMaxInstances = 64, kMaxCores = 64, kMaxParameters = 100000, kMaxObjects = 1024, kMaxLists = 256;

bool IsWithin(int value, int limit) {
    return value >= 0 && value <= limit;
}

}  // namespace

bool CNfTcpSnapshotReader::ReadHandshake(std::span<const uint8_t> snapshot) {
    for (in_.Parse(snapshot.data(), static_cast<int>(snapshot.size())); in_.HasItem(); in_.Next()) {
        if (!ReadItem()) return false;
    }
    return Require(!in_.HasError() && isConsistent_);
}

bool CNfTcpSnapshotReader::ReadHandshakeFixedOrder(std::span<const uint8_t> snapshot) {
    constexpr int kOrder[] = {Tag::ProductInfo, Tag::InstanceCount, Tag::ParameterCount,
                              Tag::VisCount,    Tag::VisListCount,  Tag::PresetManagerCount,
                              Tag::CoreCount,   Tag::AudioModel,    Tag::BitmapCount};
    in_.Parse(snapshot.data(), static_cast<int>(snapshot.size()));
    for (const int id : kOrder) {
        if (!Require(in_.HasItem() && in_.GetId() == id) || !ReadItem()) return false;
        in_.Next();
    }
    for (; in_.HasItem(); in_.Next()) {
        if (IsInteger(in_, Tag::ParameterCountAgain) && in_.GetInteger() == tree_.GetParameterCount()) return true;
    }
    return Require(false);
}

bool CNfTcpSnapshotReader::ReadItem() {
    switch (in_.GetId()) {
        case Tag::ProductInfo:
            return ReadProductInfo();
        case Tag::InstanceCount:
            return Repeat(kMaxInstances, [this](int instance) { return ReadInstanceTitle(instance); });
        case Tag::ParameterCount:
            return ReadParameters();
        case Tag::VisCount:
            return Repeat(kMaxObjects - tree_.GetVisCount(), [this](int) { return ReadVis(); });
        case Tag::VisListCount:
            return Repeat(kMaxLists, [this](int number) { return ReadVisList(number); });
        case Tag::VisListTitles:
            return ReadVisListTitles();
        case Tag::VisListData:
            return ReadVisListData();
        case Tag::UserInterfaceSettings:
            return ReadUserInterfaceSettings();
        case Tag::PresetManagerCount:
            return Repeat(kMaxObjects - tree_.GetPresetManagers().GetCount(),
                          [this](int) { return ReadPresetManager(); });
        case Tag::CoreCount:
            return ReadCores();
        case Tag::AudioModel:  // with a damaged one, the rest is still of use
            if (IsBlob(in_)) static_cast<void>(NfReadAudioModel(in_.GetBlob(), tree_));
            return true;
        case Tag::BitmapCount:
            return Repeat(kMaxObjects - tree_.GetBitmapCount(), [this](int) { return ReadBitmap(); });
        case Tag::OnlineHelp:
            return Require(IsBlob(in_) && NfReadForm(in_, tree_.GetOnlineHelpMgr()));
        case Tag::SourceList:
            return Require(IsBlob(in_) && NfReadSourceList(in_.GetBlob(), tree_), "SxSrcList Serialization error");
        case Tag::AccessLevel:
            NfTakeItem(in_, Tag::AccessLevel, accessLevel_);
            return true;
        case Tag::ParameterCountAgain:
            isConsistent_ = IsInteger(in_) && in_.GetInteger() == tree_.GetParameterCount();
            return true;
        default:
            return OfferToServices();
    }
}

bool CNfTcpSnapshotReader::OfferToServices() {
    return std::ranges::all_of(services_,
                               [this](const auto& service) { return service->ReadSnapshotItem(in_, error_); });
}

// --- Objects ---------------------------------------------------------------------------------------------------------

bool CNfTcpSnapshotReader::ReadProductInfo() {
    CNfProductInfo info;
    const bool isSound = IsBlob(in_) && NfReadForm(in_, info) && IsWithin(info.instanceCount, kMaxInstances) &&
                         IsWithin(info.coreCount, kMaxCores);
    if (isSound) tree_.SetProductInfo(info);
    return Require(isSound, "HostInfo Serialization Error");
}

bool CNfTcpSnapshotReader::ReadInstanceTitle(int instance) {
    CNfTitle* const title = tree_.GetInstanceTitle(instance);
    return NextIsBlob(Tag::InstanceTitle) &&
           Require(title && NfReadForm(in_, *title), "Instance Name Serialization Error");
}

bool CNfTcpSnapshotReader::ReadParameters() {
    isConsistent_ = false;
    if (!Require(tree_.GetParameterCount() == 0)) return false;
    if (!Repeat(kMaxParameters, [this](int index) { return ReadParameter(index); })) return false;
    for (int i = 0; i < tree_.GetParameterCount(); ++i) NfResolveReferences(*tree_.GetParameter(i), tree_);
    return true;
}

bool CNfTcpSnapshotReader::ReadParameter(int index) {
    if (!NextIsBlob(Tag::Parameter)) return false;
    auto parameter = std::make_unique<CNfParameter>(&tree_);
    const bool isSound = NfReadParameter(in_.GetBlobData(), in_.GetBlobLength(), *parameter, nullptr) &&
                         parameter->instance < tree_.GetInstanceCount() && parameter->core < kMaxCores;
    if (!Require(isSound, "Parameter Serialization Error")) return false;
    if (!Require(parameter->index == index, "Parameter Enumeration Error")) return false;
    tree_.AppendMirroredParameter(std::move(parameter));
    return true;
}

bool CNfTcpSnapshotReader::ReadPresetManager() {
    if (!NextIsBlob(Tag::PresetManager)) return false;
    std::unique_ptr<CNfPresetManager> manager = makePresetManager_();
    if (!Require(NfReadForm(in_, *manager), "Core Descriptor Serialization Error")) return false;
    manager->tree = &tree_;
    tree_.GetPresetManagers().Add(std::move(manager));
    return true;
}

bool CNfTcpSnapshotReader::ReadCores() {
    const auto readCore = [this](int) {
        return NextIsBlob(Tag::Core) && Require(NfReadCore(in_.GetBlobData(), in_.GetBlobLength(), tree_) != nullptr,
                                                "Core Descriptor Serialization Error");
    };
    for (int instance = 0; instance < tree_.GetInstanceCount(); ++instance) {
        if (instance > 0 && !NextIsInteger(Tag::CoreCount)) return false;
        if (!Repeat(kMaxCores, readCore)) return false;
    }
    return true;
}

bool CNfTcpSnapshotReader::ReadBitmap() {
    CNfBitmap bitmap;
    if (!NextIsBlob(Tag::Bitmap) || !Require(NfReadForm(in_, bitmap))) return false;
    tree_.AddBitmap(bitmap.id, bitmap.png.data(), static_cast<int>(bitmap.png.size()));
    return true;
}

bool CNfTcpSnapshotReader::ReadVis() {
    if (!NextIsInteger(Tag::VisKind)) return false;
    std::unique_ptr<CNfVis> vis = CreateVis(in_.GetInteger());
    if (!NextIsBlob(Tag::Vis)) return false;
    return Require(vis->ReadDescriptor(in_.GetBlobData(), in_.GetBlobLength()) && tree_.AppendVis(std::move(vis)),
                   "Vis Serialization error");
}

bool CNfTcpSnapshotReader::ReadVisList(int number) {
    tree_.NeedLists(number, {});
    CNfVisList& list = *tree_.GetVisList(number);
    list.SetTitle(MakeTitle(FormatString("VisList%i", number).c_str()));
    return NextIsInteger(Tag::VisListMembers) && Repeat(kMaxObjects - list.GetCount(), [&](int) {
               in_.ReadRawInt32();
               CNfVis* const vis = in_.HasError() ? nullptr : tree_.GetVis(in_.GetInteger());
               if (vis) list.AddVis(vis);
               return Require(vis != nullptr, "Vis Serialization object error");
           });
}

bool CNfTcpSnapshotReader::ReadVisListTitles() {
    if (!Require(IsBlob(in_) && tree_.GetVisListCount() > 0, "VisListTitles Serialization error")) return false;
    CSerialize titles;
    titles.Parse(in_.GetBlobData(), in_.GetBlobLength());
    for (int number = 0; number < tree_.GetVisListCount(); ++number, titles.Next()) {
        CStringAbbr title;
        const bool isSound = IsBlob(titles, Tag::VisListTitle) && NfReadForm(titles, title);
        if (!Require(isSound, "VisListTitle_StringAbbr Serialization error")) return false;
        tree_.SetVisListTitle(number, title);
    }
    return true;
}

bool CNfTcpSnapshotReader::ReadVisListData() {
    int number = 0;
    const auto readItem = [&](const CSerialize& in) {
        if (IsInteger(in, Tag::VisListCount)) {
            return Require(in.GetInteger() == tree_.GetVisListCount(), "VisListData Serialization error 3");
        }
        if (!IsBlob(in, Tag::VisListData)) return true;
        CNfVisList* const list = tree_.GetVisList(number++);
        return Require(list != nullptr, "VisListData Serialization error 1") &&
               Require(list->ReadDefaultConfigs(in.GetBlobData(), in.GetBlobLength()),
                       "VisListData Serialization error 2");
    };
    return Require(IsBlob(in_) && NfForEachItem(in_.GetBlob(), readItem));
}

bool CNfTcpSnapshotReader::ReadUserInterfaceSettings() {
    std::vector<CStdStringKeyValue>& settings = tree_.GetUserInterfaceSettings();
    const auto readItem = [&settings](const CSerialize& in) {
        if (!IsBlob(in, Tag::UserInterfaceSettings)) return true;
        return settings.size() < kMaxObjects && NfReadForm(in, settings.emplace_back());
    };
    return Require(IsBlob(in_) && NfForEachItem(in_.GetBlob(), readItem),
                   "UserInterfaceSettings Serialization error 1");
}

// --- Steps -----------------------------------------------------------------------------------------------------------

bool CNfTcpSnapshotReader::Repeat(int limit, const std::function<bool(int)>& readOne) {
    const int count = in_.GetInteger();
    if (!Require(IsInteger(in_) && IsWithin(count, limit))) return false;
    for (int i = 0; i < count; ++i) {
        if (!readOne(i)) return false;
    }
    return true;
}

bool CNfTcpSnapshotReader::NextIsBlob(int id) {
    in_.Next();
    return Require(IsBlob(in_, id));
}

bool CNfTcpSnapshotReader::NextIsInteger(int id) {
    in_.Next();
    return Require(IsInteger(in_, id));
}

// The first failure is the most precise one.
bool CNfTcpSnapshotReader::Require(bool condition, const char* error) {
    if (!condition && error_.empty()) error_ = error;
    return condition;
}
