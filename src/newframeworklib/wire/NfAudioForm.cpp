#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

constexpr int kMaxLists = 256, kMaxSets = 4096, kMaxChannels = 32;
constexpr int kNoInputsBit = 1, kExcludedBit = 2;

bool IsRate(int hz) {
    return hz >= 0 && hz <= CNfAudioSet::kMaxRateHz;
}

// --- Writing ---------------------------------------------------------------------------------------------------------

// The number of its item tells a client whether the set has channels to decode.
int ItemOf(const CNfAudioSet& set) {
    if (set.flags & kNfAudioPlainClass) return NfAudioTag::PlainSet;
    switch (set.type) {
        case eNfAudioSet_MPX:
            return NfAudioTag::MpxSet;
        case eNfAudioSet_PreEmph:
            return NfAudioTag::PreEmphSet;
        case eNfAudioSet_NRSC:
        case eNfAudioSet_NRSC_Stereo:
            return NfAudioTag::NrscSet;
        default:
            return NfAudioTag::PlainSet;
    }
}

void AddSet(CSerialize& out, const CNfAudioSet& set) {
    CSerialize form;
    NfWrite(form, set.GetMetadata());
    NfAddForm(form, NfAudioSetTag::Title, set.GetTitle());
    form.AddInt32(NfAudioSetTag::Kind, set.type);
    form.AddInt32(NfAudioSetTag::Rate, set.GetSampleRate());
    form.AddInt32(NfAudioSetTag::Number, set.number);
    NfAddForm(form, NfAudioSetTag::GroupTitle, set.groupTitle);
    form.AddString(NfAudioSetTag::Key, set.key);
    form.AddInt32(NfAudioSetTag::Flags, static_cast<int>(set.flags));
    form.AddInt32(NfAudioSetTag::LinkedTo, set.linkedTo ? set.linkedTo->number : -1);
    form.AddInt32(NfAudioSetTag::ListNumber, set.listNumber);
    form.AddInt32(NfAudioSetTag::ChannelCount, set.GetChannelCount());
    form.AddInt32(NfAudioSetTag::SetValue, set.setValue);
    form.AddInt32(NfAudioSetTag::Delay, set.GetDelay());
    if (!set.helpId.empty()) form.AddString(NfAudioSetTag::HelpId, set.helpId);
    form.AddInt32(NfAudioSetTag::RfOffset, set.rfOffset);
    form.AddInt32(NfAudioSetTag::RfShift, set.rfShift);
    form.AddInt32(NfAudioSetTag::ReferenceKind, set.referenceKind);
    out.AddSerialize(ItemOf(set), form);
}

void AddChannels(CSerialize& out, const CNfAudioSet& set) {
    for (int i = 0; !set.linkedTo && i < set.GetChannelCount(); ++i) {
        const CNfAudioChannel& channel = *set.GetChannel(kNfAudioGroupAll, i);
        CSerialize form;
        NfAddForm(form, NfAudioChannelTag::Title, channel.GetTitle());
        form.AddInt32(NfAudioChannelTag::OwnRate, channel.GetRate() != set.GetSampleRate() ? channel.GetRate() : 0);
        form.AddInt32(NfAudioChannelTag::SetNumber, set.number);
        out.AddSerialize(NfAudioTag::Channel, form);
    }
}

void AddList(CSerialize& out, const CNfAudioList& list) {
    out.AddInt32(NfAudioTag::List, list.GetNumber());
    NfAppendRaw(out, list.GetCount());
    for (int i = 0; i < list.GetCount(); ++i) NfAppendRaw(out, list.GetAudioSet(i)->number);
    NfAddForm(out, NfAudioTag::ListTitle, list.GetTitle());
    out.AddInt32(NfAudioTag::ListFlags, (list.noInputs ? kNoInputsBit : 0) | (list.excluded ? kExcludedBit : 0));
    if (!list.name.empty()) out.AddString(NfAudioTag::ListName, list.name);
}

// --- Reading ---------------------------------------------------------------------------------------------------------

struct SetForm {
    bool Read(const CSerialize& blob) {
        const auto readItem = [this](const CSerialize& in) {
            NfTakeItem(in, NfAudioSetTag::Kind, description.type);
            NfTakeItem(in, NfAudioSetTag::Rate, description.sampleRate);
            NfTakeItem(in, NfAudioSetTag::Key, description.key);
            NfTakeItem(in, NfAudioSetTag::Flags, description.flags);
            NfTakeItem(in, NfAudioSetTag::SetValue, description.setValue);
            NfTakeItem(in, NfAudioSetTag::Number, number);
            NfTakeItem(in, NfAudioSetTag::LinkedTo, linkedTo);
            NfTakeItem(in, NfAudioSetTag::ListNumber, listNumber);
            NfTakeItem(in, NfAudioSetTag::ChannelCount, channelCount);
            NfTakeItem(in, NfAudioSetTag::Delay, delay);
            NfTakeItem(in, NfAudioSetTag::HelpId, helpId);
            NfTakeItem(in, NfAudioSetTag::RfOffset, rfOffset);
            NfTakeItem(in, NfAudioSetTag::RfShift, rfShift);
            NfTakeItem(in, NfAudioSetTag::ReferenceKind, referenceKind);
            if (IsBlob(in, NfAudioSetTag::Title)) return NfReadForm(in, description.title);
            return !IsBlob(in, NfAudioSetTag::GroupTitle) || NfReadForm(in, description.groupTitle);
        };
        return NfForEachItem(blob.GetBlob(), readItem) && NfReadForm(blob, metadata) && channelCount >= 0 &&
               channelCount <= kMaxChannels && IsRate(description.sampleRate);
    }

    CNfAudioSetDescription description{.channelCount = 0};  // the channels follow all sets
    std::vector<CNfAudioMetadata> metadata;
    std::string helpId;
    int number = -1, linkedTo = -1, listNumber = -1, channelCount = 0, delay = 0;
    int rfOffset = 0, rfShift = 0, referenceKind = 0;
};

class CAudioModelReader {
public:
    explicit CAudioModelReader(CNfModelHoldings& tree) : tree_(tree), master_(*tree.GetMasterAudioList()) {}

    bool ReadItem(CSerialize& in) {
        switch (in.GetId()) {
            case NfAudioTag::ListCount:
                return IsInteger(in) && MakeLists(in.GetInteger());
            case NfAudioTag::PlainSet:
            case NfAudioTag::MpxSet:
            case NfAudioTag::PreEmphSet:
            case NfAudioTag::NrscSet:
                return IsBlob(in) && ReadSet(in);
            case NfAudioTag::Channel:
                return IsBlob(in) && ReadChannel(in.GetBlob());
            case NfAudioTag::List:
                return IsInteger(in) && ReadMembers(in);
            case NfAudioTag::ListTitle:
            case NfAudioTag::ListFlags:
            case NfAudioTag::ListName:
                return list_ && ReadListField(in);
            default:
                return true;
        }
    }

private:
    bool MakeLists(int count) {
        if (count < 0 || count > kMaxLists) return false;
        tree_.NeedLists(count - 1, {});
        return true;
    }

    bool ReadSet(const CSerialize& blob) {
        SetForm form;
        if (!form.Read(blob) || form.number != master_.GetCount() || form.number >= kMaxSets) return false;
        form.description.linkedTo = master_.GetAudioSet(form.linkedTo);
        if (form.linkedTo >= 0 && !form.description.linkedTo) return false;
        if (form.listNumber != -1 && !tree_.GetAudioList(form.listNumber)) return false;
        CNfAudioSet* const set = master_.CreateAudioSet(form.description);
        if (!set) return false;
        set->listNumber = form.listNumber;
        set->helpId = form.helpId;
        set->rfOffset = form.rfOffset;
        set->rfShift = form.rfShift;
        set->referenceKind = form.referenceKind;
        set->SetDelay(form.delay);
        set->ReplaceMetadata(form.metadata);
        return true;
    }

    bool ReadChannel(std::span<const uint8_t> form) {
        CStringAbbr title;
        int rate = 0, setNumber = -1;
        const bool isSound = NfForEachItem(form, [&](const CSerialize& in) {
            NfTakeItem(in, NfAudioChannelTag::OwnRate, rate);
            NfTakeItem(in, NfAudioChannelTag::SetNumber, setNumber);
            return !IsBlob(in, NfAudioChannelTag::Title) || NfReadForm(in, title);
        });
        CNfAudioSet* const set = master_.GetAudioSet(setNumber);
        if (!isSound || !IsRate(rate) || !set || set->linkedTo || set->GetChannelCount() >= kMaxChannels) return false;
        set->AddChannel(std::make_unique<CNfAudioChannel>(title, rate));
        return true;
    }

    bool ReadMembers(CSerialize& in) {
        list_ = tree_.GetAudioList(in.GetInteger());
        in.ReadRawInt32();
        if (!list_ || in.HasError()) return false;
        for (int left = in.GetInteger(); left > 0; --left) {
            in.ReadRawInt32();
            CNfAudioSet* const set = master_.GetAudioSet(in.GetInteger());
            if (in.HasError() || !set || list_->GetCount() >= kMaxSets) return false;
            list_->AddSet(set);
        }
        return true;
    }

    bool ReadListField(const CSerialize& in) {
        NfTakeItem(in, NfAudioTag::ListName, list_->name);
        if (IsInteger(in, NfAudioTag::ListFlags)) {
            list_->noInputs = (in.GetInteger() & kNoInputsBit) != 0;
            list_->excluded = (in.GetInteger() & kExcludedBit) != 0;
        }
        if (!IsBlob(in, NfAudioTag::ListTitle)) return true;
        CStringAbbr title;
        if (!NfReadForm(in, title)) return false;
        list_->SetTitle(title);
        return true;
    }

    CNfModelHoldings& tree_;
    CNfAudioList& master_;
    CNfAudioList* list_ = nullptr;  // the one that title, flags and name belong to
};

}  // namespace

void NfWrite(CSerialize& out, const std::vector<CNfAudioMetadata>& metadata) {
    CSerialize pairs;
    for (const CNfAudioMetadata& pair : metadata) NfAppendRaw(pairs, pair.id, pair.value);
    out.Clear();
    out.AddSerialize(NfAudioSetTag::Metadata, pairs);
}

bool NfRead(const void* bytes, int size, std::vector<CNfAudioMetadata>& metadata) {
    metadata.clear();
    return NfForEachItem(bytes, size, [&metadata](const CSerialize& in) {
        if (!IsBlob(in, NfAudioSetTag::Metadata)) return true;
        auto pairs = in.GetBlob();
        for (CNfAudioMetadata pair; NfTakeRaw(pairs, pair.id, pair.value);) {
            if (metadata.size() >= CNfAudioMetadataTable::kCapacity) return false;
            metadata.push_back(pair);
        }
        return pairs.empty();
    });
}

void NfWriteAudioModel(CSerialize& out, CNfModelHoldings& tree) {
    const CNfAudioList& master = *tree.GetMasterAudioList();
    out.Clear();
    out.AddInt32(NfAudioTag::ListCount, tree.GetAudioListCount());
    for (int i = 0; i < master.GetCount(); ++i) AddSet(out, *master.GetAudioSet(i));
    for (int i = 0; i < master.GetCount(); ++i) AddChannels(out, *master.GetAudioSet(i));
    for (int i = 0; i < tree.GetAudioListCount(); ++i) AddList(out, *tree.GetAudioList(i));
}

bool NfReadAudioModel(std::span<const uint8_t> form, CNfModelHoldings& tree) {
    CAudioModelReader reader(tree);
    return NfForEachItem(form, [&reader](CSerialize& in) { return reader.ReadItem(in); });
}
