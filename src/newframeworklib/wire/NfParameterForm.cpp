#include <algorithm>
#include <cstring>
#include <span>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameterTree.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

// The parameter descriptor. Fields that hold their default are left out; a reader sets all defaults first.

namespace {

constexpr size_t kMaxParameterItems = 4096;
constexpr int kMaxLinkChain = 8;
constexpr int kAlarmBit = 1;

using Traits = CNfParameterTraits;
using Place = CNfParameterPlace;

template <class Record, class T>
struct Field {
    int tag;
    CNfShared<T> Record::*field;
    int type = kSerializeInt32;
    bool always = false;
    uint32_t unsentBits = 0;
};

constexpr Field<Place, int32_t> kPlaceInts[] = {
    {NfParamTag::Index, &Place::index, kSerializeInt32, true},
    {NfParamTag::Instance, &Place::instance},
    {NfParamTag::Core, &Place::core},
    {NfParamTag::VisListIndex, &Place::visListIndex},
};
constexpr Field<Place, uint32_t> kPlaceWords[] = {{NfParamTag::ExclusionBits, &Place::exclusionBits}};

constexpr Field<Traits, int32_t> kTraitInts[] = {
    {NfParamTag::ControlType, &Traits::controlType, kSerializeInt8, true},
    {NfParamTag::DataType, &Traits::dataType, kSerializeInt8, true},
    {NfParamTag::MinValue, &Traits::minValue, kSerializeInt32, true},
    {NfParamTag::MaxValue, &Traits::maxValue, kSerializeInt32, true},
    {NfParamTag::Curve, &Traits::curve},
    {NfParamTag::CurveArg, &Traits::curveArg},
    {NfParamTag::DefaultValue, &Traits::defaultValue},
    {NfParamTag::Priority, &Traits::priority},
    {NfParamTag::MinWidth, &Traits::minWidth},
    {NfParamTag::MinHeight, &Traits::minHeight},
    {NfParamTag::ConfirmMode, &Traits::confirmMode},
    {NfParamTag::ConfirmIcon, &Traits::confirmIcon},
    {NfParamTag::SizeHint, &Traits::sizeHint},
    {NfParamTag::EditStyle, &Traits::editStyle},
    {NfParamTag::MaxTextLength, &Traits::maxTextLength},
    {NfParamTag::HelpSubIndex, &Traits::helpSubIndex},
    {NfParamTag::DisplaySet, &Traits::displaySet},
    {NfParamTag::LineStyle, &Traits::lineStyle},
};
constexpr Field<Traits, uint32_t> kTraitWords[] = {
    {NfParamTag::Flags, &Traits::flags, kSerializeInt32, true},
    {NfParamTag::Flags2, &Traits::flags2, kSerializeInt32, false, kNfUnsentFlags2},
    {NfParamTag::Colour, &Traits::colour},
    {NfParamTag::AccessBits, &Traits::accessBits},
    {NfParamTag::UserMask, &Traits::userMask},
    {NfParamTag::GuiFlags, &Traits::guiFlags},
};
constexpr Field<Traits, float> kTraitFloats[] = {
    {NfParamTag::Scale, &Traits::scale, kSerializeBlob},
    {NfParamTag::Offset, &Traits::offset, kSerializeBlob},
};

template <class Record>
struct TextField {
    int tag;
    std::string Record::*field;
};
constexpr TextField<Place> kPlaceTexts[] = {{NfParamTag::LookupName, &Place::lookupName}};
constexpr TextField<Traits> kTraitTexts[] = {
    {NfParamTag::ConfirmText, &Traits::confirmText},
    {NfParamTag::OptionText, &Traits::optionText},
    {NfParamTag::HelpId, &Traits::helpId},
    {NfParamTag::Translation, &Traits::translation},
};

template <class Record>
struct TitleField {
    int tag;
    CNfTitle Record::*field;
};
constexpr TitleField<Place> kPlaceTitles[] = {{NfParamTag::GroupTitle, &Place::groupTitle},
                                              {NfParamTag::SectionTitle, &Place::sectionTitle}};
constexpr TitleField<Traits> kTraitTitles[] = {{NfParamTag::Title, &Traits::title}};

const Place kDefaultPlace;
const Traits kDefaultTraits;

// --- Writing ---------------------------------------------------------------------------------------------------------

template <class Record, class T, size_t N>
void AddNumbers(CSerialize& out, const Record& record, const Record& defaults, const Field<Record, T> (&fields)[N]) {
    for (const auto& field : fields) {
        T value = record.*field.field;
        if constexpr (std::is_same_v<T, uint32_t>) value &= ~field.unsentBits;
        if (!field.always && value == (defaults.*field.field).load()) continue;
        if constexpr (std::is_same_v<T, float>) {
            CSerialize bytes;
            NfAppendRaw(bytes, value);
            out.AddSerialize(field.tag, bytes);
        } else {
            out.AddInteger(field.tag, field.type, static_cast<int>(value));
        }
    }
}

template <class Record, size_t N>
void AddTexts(CSerialize& out, const Record& record, const TextField<Record> (&fields)[N]) {
    for (const auto& field : fields) {
        if (!(record.*field.field).empty()) out.AddString(field.tag, record.*field.field);
    }
}

template <class Record, size_t N>
void AddTitles(CSerialize& out, const Record& record, const TitleField<Record> (&fields)[N]) {
    static const CNfTitle none;
    for (const auto& field : fields) {
        if (record.*field.field == none) continue;
        CSerialize title;
        NfWrite(title, record.*field.field);
        out.AddSerialize(field.tag, title);
    }
}

void AddConditions(CSerialize& out, int tag, const CNfParameterAutoGrayList& list) {
    for (const auto& condition : list.GetConditions()) {
        if (!condition.source || condition.source->index < 0) continue;
        CSerialize part;
        part.Clear();
        part.AddInt32(NfGrayTag::Operator, condition.op);
        part.AddInt32(NfGrayTag::SourceIndex, condition.source->index);
        part.AddInt32(NfGrayTag::Value, condition.value);
        if (!condition.expression.empty()) part.AddString(NfGrayTag::Expression, condition.expression);
        out.AddSerialize(tag, part);
    }
}

void AddMembers(CSerialize& out, int tag, const std::vector<CNfParameter*>& members) {
    if (members.empty()) return;
    CSerialize bytes;
    for (const CNfParameter* const member : members) NfAppendRaw(bytes, member->index.load());
    out.AddSerialize(tag, bytes);
}

void AddChoices(CSerialize& out, const CNfMultistringList& list) {
    if (!list) return;
    CSerialize part;
    for (const CNfParameterMultistringItem& item : *list) {
        NfWrite(part, static_cast<const CStringAbbr&>(item));
        if (item.alarm) part.AddInt32(NfChoiceTag::Flags, kAlarmBit);
        AddConditions(part, NfChoiceTag::GrayCondition, item.grayList);
        out.AddSerialize(NfParamTag::Choice, part);
    }
}

void AddValues(CSerialize& out, const CNfParameter& p, int level) {
    const bool hasStored = !p.Has(NfFlag::NoStored);
    if (p.HoldsText()) {
        const std::string text = p.GetPublishedText(level), stored = p.GetPublishedStoredText(level);
        if (!text.empty()) out.AddString(NfParamTag::Text, text);
        if (hasStored && !stored.empty()) out.AddString(NfParamTag::StoredText, stored);
    } else {
        if (const int32_t value = p.GetPublishedValue(level)) out.AddInt32(NfParamTag::Value, value);
        const int32_t stored = p.GetPublishedStored(level);
        if (hasStored && stored != 0) out.AddInt32(NfParamTag::StoredValue, stored);
    }
    if (p.IsModified()) out.AddInteger(NfParamTag::Modified, kSerializeInt8, 1);
}

}  // namespace

void NfWriteParameter(CSerialize& out, const CNfParameter& parameter, int level) {
    const CNfTextGuard guard("NfWriteParameter");
    const Place& place = parameter;
    const Traits& traits = parameter;
    out.Clear();
    AddNumbers(out, place, kDefaultPlace, kPlaceInts);
    out.AddString(NfParamTag::Key, parameter.key);
    AddNumbers(out, traits, kDefaultTraits, kTraitInts);
    AddNumbers(out, traits, kDefaultTraits, kTraitWords);
    AddNumbers(out, traits, kDefaultTraits, kTraitFloats);
    AddNumbers(out, place, kDefaultPlace, kPlaceWords);
    if (const CNfParameter* const master = parameter.GetLinkMaster(); master && master->index >= 0) {
        out.AddInt32(NfParamTag::LinkMaster, master->index);
    }
    AddTexts(out, place, kPlaceTexts);
    AddTexts(out, traits, kTraitTexts);
    AddTitles(out, place, kPlaceTitles);
    AddTitles(out, traits, kTraitTitles);
    AddValues(out, parameter, level);
    for (const Traits::ValueTitle& valueTitle : traits.valueTitles) {
        CStringAbbr titled = valueTitle.title;
        titled.Value1 = valueTitle.value;
        CSerialize part;
        NfWrite(part, titled);
        out.AddSerialize(NfParamTag::ValueTitle, part);
    }
    AddConditions(out, NfParamTag::GrayCondition, traits.grayList);
    AddMembers(out, NfParamTag::Members, traits.members);
    AddMembers(out, NfParamTag::Members2, traits.members2);
    if (traits.auxCount > 0) out.AddBinary(NfParamTag::AuxBytes, traits.auxBytes.data(), traits.auxCount);
    AddChoices(out, parameter.GetLinkMaster() ? nullptr : parameter.GetMultistringList());
}

// --- Reading ---------------------------------------------------------------------------------------------------------

class CNfParameterReader {
public:
    bool Read(const void* bytes, int size) {
        return NfForEachItem(bytes, size, [this](const CSerialize& in) {
            if (IsInteger(in)) return ReadInteger(in);
            if (IsString(in)) return ReadString(in);
            return ReadBlob(in);
        });
    }

    int32_t GetIndex() const { return place_.index; }

    void ApplyTo(CNfParameter& p) {
        {
            const CNfTextGuard guard("ApplyTo");
            if (!p.tree_) {  // afterwards everybody reads it without a lock
                place_.callbackId = p.callbackId.load();
                place_.callbackIndex = p.callbackIndex.load();
                static_cast<Place&>(p) = place_;
            }
            static_cast<Traits&>(p) = traits_;
            p.text_ = p.CutText(text_);
            p.storedText_ = p.CutText(storedText_);
            p.identifier_.clear();  // of the choice in the old list
            p.storedIdentifier_.clear();
        }
        p.SetMultistringList(items_.empty() ? nullptr
                                            : std::make_shared<std::vector<CNfParameterMultistringItem>>(items_));
        p.WriteRaw(value_);
        p.stored_ = stored_;
        p.modified_ = isModified_;
        p.described_ = true;
        p.masterIndex_ = masterIndex_;
        p.memberIndexes_ = memberIndexes_;
        p.memberIndexes2_ = memberIndexes2_;
    }

    // Only what a client may say about a parameter of an engine.
    void ApplyValueTo(CNfParameter& p, CNfParameterCallback* source) const {
        if (p.HoldsText() ? !hasText_ : !hasValue_) return;
        if (p.HoldsText()) {
            p.SetValueText(source, text_, NF_CLIENT | NF_FORCE);
        } else {
            p.SetValue(source, value_, NF_CLIENT | NF_FORCE);
        }
    }

    template <class FindByIndex>
    static void Resolve(CNfParameter& p, FindByIndex&& find) {
        if (p.masterIndex_ >= 0) Link(p, find(p.masterIndex_));
        const auto resolveConditions = [&find](CNfParameterAutoGrayList& list) {
            for (auto& condition : list.GetConditions()) {
                if (condition.sourceIndex >= 0) condition.source = find(condition.sourceIndex);
            }
            std::erase_if(list.GetConditions(), [](const auto& condition) { return !condition.source; });
        };
        const auto resolveMembers = [&find](const std::vector<int32_t>& indexes, std::vector<CNfParameter*>& members) {
            members.clear();
            for (const int32_t index : indexes) {
                if (CNfParameter* const member = find(index)) members.push_back(member);
            }
        };
        {
            const CNfTextGuard guard("Resolve");
            resolveConditions(p.grayList);
            resolveMembers(p.memberIndexes_, p.members);
            resolveMembers(p.memberIndexes2_, p.members2);
        }
        const CNfMultistringList list = p.linkMaster_ ? nullptr : p.GetMultistringList();
        const auto hasConditions = [](const auto& item) { return item.grayList.GetCount() > 0; };
        if (!list || std::none_of(list->begin(), list->end(), hasConditions)) return;
        auto items = std::make_shared<std::vector<CNfParameterMultistringItem>>(*list);
        for (CNfParameterMultistringItem& item : *items) resolveConditions(item.grayList);
        p.SetMultistringList(std::move(items));
    }

    static void ReadAnew(CNfParameter& p, CNfParameterCallback* source) {
        CNfParameterTree* const tree = p.tree_;
        Resolve(p, [tree](int index) { return tree->FindByIndex(index); });
        p.Finalize();
        p.Notify(source, NfKind::ListChanged);
    }

private:
    static int CountLinksBelow(const CNfParameter& p) {
        int longest = 0;
        for (const CNfParameter* const link : p.links_) longest = std::max(longest, 1 + CountLinksBelow(*link));
        return longest;
    }

    // Notifications recurse along a chain of links, so a peer must not be able to make it as long as it likes.
    static void Link(CNfParameter& p, CNfParameter* master) {
        int length = CountLinksBelow(p);
        for (const CNfParameter* above = master; above; above = above->linkMaster_) ++length;
        if (length <= kMaxLinkChain) p.SetLinkMaster(master);
    }

    template <class Record, class T, size_t N>
    static void TakeNumber(const CSerialize& in, Record& record, const Field<Record, T> (&fields)[N]) {
        for (const auto& field : fields) {
            if (field.tag == in.GetId()) record.*field.field = static_cast<T>(in.GetInteger());
        }
    }

    bool ReadInteger(const CSerialize& in) {
        TakeNumber(in, place_, kPlaceInts);
        TakeNumber(in, place_, kPlaceWords);
        TakeNumber(in, traits_, kTraitInts);
        TakeNumber(in, traits_, kTraitWords);
        switch (in.GetId()) {
            case NfParamTag::LinkMaster:
                masterIndex_ = in.GetInteger();
                break;
            case NfParamTag::StoredValue:
                stored_ = in.GetInteger();
                break;
            case NfParamTag::Modified:
                isModified_ = in.GetInteger() != 0;
                break;
            case NfParamTag::Value:
                value_ = in.GetInteger();
                hasValue_ = true;
                break;
            default:
                break;
        }
        return true;
    }

    bool ReadString(const CSerialize& in) {
        for (const auto& field : kPlaceTexts) {
            if (field.tag == in.GetId()) place_.*field.field = in.GetString();
        }
        for (const auto& field : kTraitTexts) {
            if (field.tag == in.GetId()) traits_.*field.field = in.GetString();
        }
        switch (in.GetId()) {
            case NfParamTag::Key:
                place_.key = in.GetString();
                break;
            case NfParamTag::StoredText:
                storedText_ = in.GetString();
                break;
            case NfParamTag::Text:
                text_ = in.GetString();
                hasText_ = true;
                break;
            default:
                break;
        }
        return true;
    }

    bool ReadBlob(const CSerialize& in) {
        const int length = in.GetBlobLength();
        for (const auto& field : kPlaceTitles) {
            if (field.tag == in.GetId()) return NfRead(in.GetBlobData(), length, place_.*field.field);
        }
        for (const auto& field : kTraitTitles) {
            if (field.tag == in.GetId()) return NfRead(in.GetBlobData(), length, traits_.*field.field);
        }
        for (const auto& field : kTraitFloats) {
            if (field.tag != in.GetId()) continue;
            std::span<const uint8_t> bytes = in.GetBlob();
            float value = 0;
            if (!NfTakeRaw(bytes, value) || !bytes.empty()) return false;
            traits_.*field.field = value;
        }
        switch (in.GetId()) {
            case NfParamTag::Choice:
                return items_.size() < kMaxParameterItems && ReadChoice(in, items_.emplace_back());
            case NfParamTag::ValueTitle:
                return ReadValueTitle(in);
            case NfParamTag::GrayCondition:
                return ReadCondition(in, traits_.grayList);
            case NfParamTag::Members:
                return ReadMembers(in, memberIndexes_);
            case NfParamTag::Members2:
                return ReadMembers(in, memberIndexes2_);
            case NfParamTag::AuxBytes:
                if (length > kNfMaxAuxBytes) return false;
                std::copy_n(in.GetBlobData(), length, traits_.auxBytes.begin());
                traits_.auxCount = length;
                return true;
            default:
                return true;
        }
    }

    bool ReadValueTitle(const CSerialize& in) {
        if (traits_.valueTitles.size() >= kMaxParameterItems) return false;
        Traits::ValueTitle& valueTitle = traits_.valueTitles.emplace_back();
        if (!NfRead(in.GetBlobData(), in.GetBlobLength(), valueTitle.title)) return false;
        valueTitle.value = valueTitle.title.Value1;
        return true;
    }

    static bool ReadChoice(const CSerialize& blob, CNfParameterMultistringItem& item) {
        if (!NfRead(blob.GetBlobData(), blob.GetBlobLength(), static_cast<CStringAbbr&>(item))) return false;
        return NfForEachItem(blob.GetBlobData(), blob.GetBlobLength(), [&](const CSerialize& in) {
            if (IsInteger(in) && in.GetId() == NfChoiceTag::Flags) item.alarm = (in.GetInteger() & kAlarmBit) != 0;
            return !IsBlob(in) || in.GetId() != NfChoiceTag::GrayCondition || ReadCondition(in, item.grayList);
        });
    }

    static bool ReadCondition(const CSerialize& blob, CNfParameterAutoGrayList& list) {
        if (list.GetConditions().size() >= kMaxParameterItems) return false;
        CNfParameterAutoGrayList::Condition& condition = list.GetConditions().emplace_back();
        return NfForEachItem(blob.GetBlobData(), blob.GetBlobLength(), [&](const CSerialize& in) {
            if (IsString(in) && in.GetId() == NfGrayTag::Expression) condition.expression = in.GetString();
            if (!IsInteger(in)) return true;
            if (in.GetId() == NfGrayTag::Operator) condition.op = in.GetInteger();
            if (in.GetId() == NfGrayTag::SourceIndex) condition.sourceIndex = in.GetInteger();
            if (in.GetId() == NfGrayTag::Value) condition.value = in.GetInteger();
            return true;
        });
    }

    static bool ReadMembers(const CSerialize& in, std::vector<int32_t>& indexes) {
        std::span<const uint8_t> bytes = in.GetBlob();
        indexes.clear();
        for (int32_t index = 0; indexes.size() < kMaxParameterItems && NfTakeRaw(bytes, index);)
            indexes.push_back(index);
        return bytes.empty();
    }

    Place place_;
    Traits traits_;
    std::vector<CNfParameterMultistringItem> items_;
    std::vector<int32_t> memberIndexes_, memberIndexes2_;
    int32_t masterIndex_ = -1;
    int32_t value_ = 0, stored_ = 0;
    std::string text_, storedText_;
    bool hasValue_ = false, hasText_ = false, isModified_ = false;
};

bool NfReadParameter(const void* bytes, int size, CNfParameter& parameter, CNfParameterCallback* source,
                     bool valuesOnly) {
    CNfParameterReader reader;
    if (!reader.Read(bytes, size)) return false;
    CNfParameterTree* const tree = parameter.GetTree();
    if (tree && reader.GetIndex() != parameter.index) return false;
    if (valuesOnly || (tree && !tree->IsMirror())) {
        reader.ApplyValueTo(parameter, source);
        return true;
    }
    reader.ApplyTo(parameter);
    if (tree) CNfParameterReader::ReadAnew(parameter, source);
    return true;
}

void NfResolveReferences(CNfParameter& parameter, CNfObjectMgr& tree) {
    CNfParameterReader::Resolve(parameter, [&tree](int index) { return tree.GetParameter(index); });
}
