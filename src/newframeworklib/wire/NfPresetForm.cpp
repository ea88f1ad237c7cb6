#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr size_t kMaxEntries = 100000;
constexpr int kFactoryBit = 1, kProtectedBit = 2, kDeniedBit = 4;

struct EntryText {
    int tag;
    std::string CNfPresetEntry::*field;
};
constexpr EntryText kEntryTexts[] = {
    {NfPresetTag::EntryName, &CNfPresetEntry::name}, {NfPresetTag::FileName, &CNfPresetEntry::fileName},
    {NfPresetTag::Tags, &CNfPresetEntry::tags},      {NfPresetTag::Description, &CNfPresetEntry::description},
    {NfPresetTag::Author, &CNfPresetEntry::author},
};

void WriteEntry(CSerialize& out, const CNfPresetEntry& entry) {
    out.Clear();
    for (const EntryText& text : kEntryTexts) out.AddString(text.tag, entry.*text.field);
    out.AddInt32(NfPresetTag::Flags, (entry.isFactory ? kFactoryBit : 0) | (entry.isProtected ? kProtectedBit : 0) |
                                         (entry.accessDenied ? kDeniedBit : 0));
}

bool ReadEntry(const CSerialize& blob, CNfPresetEntry& entry) {
    return NfForEachItem(blob.GetBlobData(), blob.GetBlobLength(), [&](const CSerialize& in) {
        for (const EntryText& text : kEntryTexts) {
            if (IsString(in) && in.GetId() == text.tag) entry.*text.field = in.GetString();
        }
        if (IsInteger(in) && in.GetId() == NfPresetTag::Flags) {
            entry.isFactory = (in.GetInteger() & kFactoryBit) != 0;
            entry.isProtected = (in.GetInteger() & kProtectedBit) != 0;
            entry.accessDenied = (in.GetInteger() & kDeniedBit) != 0;
        }
        return true;
    });
}

int IndexOf(const CNfParameter* parameter) {
    return parameter ? parameter->index.load() : -1;
}

}  // namespace

// --- Preset managers -------------------------------------------------------------------------------------------------

void NfWrite(CSerialize& out, const CNfPresetManager& manager) {
    CSerialize part;
    NfWrite(part, manager.title);
    out.Clear();
    out.AddInt32(NfPresetTag::Id, manager.id);
    out.AddSerialize(NfPresetTag::Title, part);
    out.AddString(NfPresetTag::Extension, manager.extension);
    out.AddString(NfPresetTag::SectionName, manager.sectionName);
    // Where the engine keeps its files is nobody's business.
    std::string folder = manager.folder;
    TrimRight(folder, "/\\");
    out.AddString(NfPresetTag::Folder, GetFileNamePart(folder));
    for (const CNfPresetEntry& entry : manager.GetEntries()) {
        WriteEntry(part, entry);
        out.AddSerialize(NfPresetTag::Entry, part);
    }
}

bool NfRead(const void* bytes, int size, CNfPresetManager& manager) {
    int id = -1;
    CStringAbbr title;
    std::string extension, sectionName, folder;
    std::vector<CNfPresetEntry> entries;
    const bool isSound = NfForEachItem(bytes, size, [&](const CSerialize& in) {
        if (IsInteger(in) && in.GetId() == NfPresetTag::Id) id = in.GetInteger();
        if (IsString(in) && in.GetId() == NfPresetTag::Extension) extension = in.GetString();
        if (IsString(in) && in.GetId() == NfPresetTag::SectionName) sectionName = in.GetString();
        if (IsString(in) && in.GetId() == NfPresetTag::Folder) folder = in.GetString();
        if (!IsBlob(in)) return true;
        if (in.GetId() == NfPresetTag::Title) return NfRead(in.GetBlobData(), in.GetBlobLength(), title);
        if (in.GetId() != NfPresetTag::Entry) return true;
        return entries.size() < kMaxEntries && ReadEntry(in, entries.emplace_back());
    });
    if (!isSound) return false;
    // Pages read all but the list without a lock, and only the list ever changes.
    const auto take = [](auto& field, const auto& value) {
        if (field != value) field = value;
    };
    if (!SameText(manager.title, title)) manager.title = title;
    take(manager.id, id);
    take(manager.extension, extension);
    take(manager.sectionName, sectionName);
    take(manager.folder, folder);
    manager.SetEntries(std::move(entries));
    return true;
}

// --- Core descriptors ------------------------------------------------------------------------------------------------

void NfWrite(CSerialize& out, const CNfCoreDescriptor& descriptor) {
    CSerialize title;
    NfWrite(title, descriptor.title);
    out.Clear();
    out.AddInt32(NfCoreTag::Instance, descriptor.GetInstance());
    out.AddInt32(NfCoreTag::Core, descriptor.GetCore());
    out.AddSerialize(NfCoreTag::Title, title);
    out.AddInt32(NfCoreTag::PresetManagerId, descriptor.manager ? descriptor.manager->id : -1);
    out.AddInt32(NfCoreTag::Flags, static_cast<int>(descriptor.flags));
    out.AddInt32(NfCoreTag::DisplayIndex, descriptor.displayIndex);
    out.AddInt32(NfCoreTag::Visibility, IndexOf(descriptor.visibility));
    out.AddInt32(NfCoreTag::Enable, IndexOf(descriptor.enable));
}

CNfCoreDescriptor* NfReadCore(const void* bytes, int size, CNfObjectServer& tree) {
    struct {
        int instance = -1, core = -1, manager = -1, flags = 0, displayIndex = -1, visibility = -1, enable = -1;
    } read;
    CNfTitle title;
    const bool isSound = NfForEachItem(bytes, size, [&](const CSerialize& in) {
        if (IsBlob(in) && in.GetId() == NfCoreTag::Title) return NfRead(in.GetBlobData(), in.GetBlobLength(), title);
        if (!IsInteger(in)) return true;
        switch (in.GetId()) {
            case NfCoreTag::Instance:
                read.instance = in.GetInteger();
                break;
            case NfCoreTag::Core:
                read.core = in.GetInteger();
                break;
            case NfCoreTag::PresetManagerId:
                read.manager = in.GetInteger();
                break;
            case NfCoreTag::Flags:
                read.flags = in.GetInteger();
                break;
            case NfCoreTag::DisplayIndex:
                read.displayIndex = in.GetInteger();
                break;
            case NfCoreTag::Visibility:
                read.visibility = in.GetInteger();
                break;
            case NfCoreTag::Enable:
                read.enable = in.GetInteger();
                break;
            default:
                break;
        }
        return true;
    });
    CNfCoreDescriptor* const descriptor = isSound ? tree.FindCoreDescriptor(read.instance, read.core) : nullptr;
    if (!descriptor) return nullptr;
    descriptor->title = title;
    descriptor->manager = tree.GetPresetManagers().GetItem(read.manager);
    descriptor->flags = static_cast<uint32_t>(read.flags);
    descriptor->displayIndex = read.displayIndex;
    descriptor->visibility = tree.GetParameter(read.visibility);
    descriptor->enable = tree.GetParameter(read.enable);
    return descriptor;
}

// --- Values that go with a preset ------------------------------------------------------------------------------------

void NfWriteParameterValues(CSerialize& out, const CNfParameterList& list) {
    CSerialize values;
    values.Clear();
    for (const CNfParameter* const parameter : list) {
        values.AddInt32(NfValuesTag::Index, parameter->index);
        if (parameter->HoldsText()) {
            values.AddString(NfValuesTag::Text, parameter->GetPublishedText(0));
        } else {
            values.AddInt32(NfValuesTag::Value, parameter->GetPublishedValue(0));
        }
    }
    out.AddSerialize(NfValuesTag::Entry, values);
}

bool NfReadParameterValues(const void* bytes, int size, CNfObjectMgr* tree, CNfParameterList& list) {
    return NfForEachItem(bytes, size, [&](const CSerialize& in) {
        if (!IsInteger(in) || in.GetId() != NfValuesTag::Index) return true;
        CNfParameter* const parameter = tree->GetParameter(in.GetInteger());
        if (parameter) list.Add(parameter);
        return parameter != nullptr;
    });
}
