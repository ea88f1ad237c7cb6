#include "newframeworklib/wire/NfHoldingsForm.h"

#include <utility>

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/text/KeyValue.h"

namespace {

void AddSource(CSerialize& out, const CNfSxSrcItem& item) {
    CSerialize source;
    source.AddInt32(NfSourceTag::Channel, static_cast<int>(item.channel));
    source.AddString(NfSourceTag::Name, item.name);
    source.AddString(NfSourceTag::Device, item.device);
    out.AddSerialize(NfSourceTag::Source, source);
}

bool ReadSource(std::span<const uint8_t> form, CNfSxSrcItem& item) {
    return NfForEachItem(form, [&item](const CSerialize& in) {
        NfTakeItem(in, NfSourceTag::Channel, item.channel);
        NfTakeItem(in, NfSourceTag::Name, item.name);
        NfTakeItem(in, NfSourceTag::Device, item.device);
        return item.name.size() <= CNfSxSrcList::kMaxTextBytes && item.device.size() <= CNfSxSrcList::kMaxTextBytes;
    });
}

// A whole list or a change of one.
struct SourceListForm {
    bool Read(std::span<const uint8_t> form) {
        return NfForEachItem(form, [this](const CSerialize& in) {
            NfTakeItem(in, NfSourceTag::ListNumber, number);
            NfTakeItem(in, NfSourceTag::ChangeKind, kind);
            if (IsBlob(in, NfSourceTag::Source) && !ReadSource(in.GetBlob(), sources.emplace_back())) return false;
            if (IsBlob(in, NfSourceTag::RemovedChannels)) {
                auto bytes = in.GetBlob();
                for (uint32_t channel = 0; NfTakeRaw(bytes, channel);) removed.push_back(channel);
            }
            return sources.size() + removed.size() <= CNfSxSrcList::kMaxEntries;
        });
    }

    int number = -1, kind = 0;
    std::vector<CNfSxSrcItem> sources;
    std::vector<uint32_t> removed;
};

}  // namespace

void NfWrite(CSerialize& out, const CNfBitmap& bitmap) {
    out.Clear();
    out.AddInt32(NfBitmapTag::Id, bitmap.id);
    out.AddBinary(NfBitmapTag::Png, bitmap.png.data(), static_cast<int>(bitmap.png.size()));
}

bool NfRead(const void* bytes, int size, CNfBitmap& bitmap) {
    return NfForEachItem(bytes, size, [&bitmap](const CSerialize& in) {
        NfTakeItem(in, NfBitmapTag::Id, bitmap.id);
        if (!IsBlob(in, NfBitmapTag::Png)) return true;
        if (in.GetBlobLength() > CNfBitmap::kMaxBytes) return false;
        bitmap.png.assign(in.GetBlob().begin(), in.GetBlob().end());
        return true;
    });
}

void NfWrite(CSerialize& out, const CNfOnlineHelpMgr& help) {
    out.Clear();
    for (const CNfOnlineHelpEntry& entry : help.GetEntries()) {
        out.AddString(NfHelpTag::Text, entry.text);
        out.AddString(NfHelpTag::Id, entry.id);
    }
}

bool NfRead(const void* bytes, int size, CNfOnlineHelpMgr& help) {
    std::string text;
    return NfForEachItem(bytes, size, [&](const CSerialize& in) {
        NfTakeItem(in, NfHelpTag::Text, text);
        if (IsString(in, NfHelpTag::Id)) help.SetEntry(in.GetString(), std::exchange(text, {}));
        return true;
    });
}

void NfWrite(CSerialize& out, const CStdStringKeyValue& setting) {
    SerializePair(setting, out);
}

bool NfRead(const void* bytes, int size, CStdStringKeyValue& setting) {
    return NfForEachItem(bytes, size, [&setting](const CSerialize& in) {
        NfTakeItem(in, NfPairTag::Key, setting.key);
        NfTakeItem(in, NfPairTag::Value, setting.value);
        return true;
    });
}

void NfWriteSourceList(CSerialize& out, CNfSxSrcList& list) {
    const CGrabSimpleMutex guard(list.GetLock(), "NfWriteSourceList");
    out.Clear();
    out.AddInt32(NfSourceTag::ListNumber, list.GetNumber());
    for (int i = 0; i < list.GetCount(); ++i) AddSource(out, *list.GetItem(i));
}

void NfWrite(CSerialize& out, const CNfSxSrcNotification& change) {
    out.Clear();
    out.AddInt32(NfSourceTag::ListNumber, change.list->GetNumber());
    out.AddInt32(NfSourceTag::ChangeKind, change.kind);
    for (const CNfSxSrcItem& item : change.changed) AddSource(out, item);
    if (change.removed.empty()) return;
    CSerialize channels;
    for (const uint32_t channel : change.removed) NfAppendRaw(channels, channel);
    out.AddSerialize(NfSourceTag::RemovedChannels, channels);
}

bool NfReadSourceList(std::span<const uint8_t> form, CNfModelHoldings& tree) {
    SourceListForm read;
    CNfSxSrcList* const list = read.Read(form) ? tree.GetSxSrcList(read.number) : nullptr;
    if (list) list->Update(std::move(read.sources));
    return list != nullptr;
}

bool NfApplySourceListChange(std::span<const uint8_t> form, CNfModelHoldings& tree) {
    SourceListForm read;
    if (!read.Read(form) || read.number < 0 || read.number >= tree.GetSxSrcListCount()) return false;
    CNfSxSrcList& list = *tree.GetSxSrcList(read.number);
    if (read.kind == CNfSxSrcNotification::Updated) {
        list.Update(std::move(read.sources));
    } else if (read.kind == CNfSxSrcNotification::Removed) {
        list.Remove(std::move(read.removed));
    } else {
        return false;
    }
    return true;
}
