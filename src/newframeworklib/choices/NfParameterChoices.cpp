#include <algorithm>
#include <charconv>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using Items = std::vector<CNfParameterMultistringItem>;

const Items& ItemsOf(const CNfMultistringList& list) {
    static const Items none;
    return list ? *list : none;
}

const CNfParameterMultistringItem* FindByValue(const Items& items, int32_t value) {
    const auto found =
        std::find_if(items.begin(), items.end(), [value](const auto& item) { return item.Value1 == value; });
    return found != items.end() ? &*found : nullptr;
}

const CNfParameterMultistringItem* FindByIdentifier(const Items& items, const std::string& identifier) {
    if (identifier.empty()) return nullptr;
    const auto found = std::find_if(items.begin(), items.end(), [&](const auto& item) {
        return EqualNoCase(item.Identifier.empty() ? item.GetShortest() : item.Identifier, identifier);
    });
    return found != items.end() ? &*found : nullptr;
}

std::optional<int32_t> WholeNumber(const std::string& text) {
    int32_t number = 0;
    const char* const end = text.data() + text.size();
    const auto result = std::from_chars(text.data(), end, number);
    return result.ec == std::errc() && result.ptr == end ? std::optional(number) : std::nullopt;
}

}  // namespace

void CNfParameter::AddMultistringItem(const CNfParameterMultistringItem& item) {
    const CGrabSimpleMutex guard(&NfMultistringLock(), "AddMultistringItem");
    // While nobody else has seen the list it grows in place.
    if (items_ && items_.use_count() == 1) {
        std::const_pointer_cast<Items>(items_)->push_back(item);
        return;
    }
    auto items = std::make_shared<Items>(ItemsOf(items_));
    items->push_back(item);
    items_ = std::move(items);
}

void CNfParameter::AddMultistringItem(const CStringAbbr& titles, int value, const char* identifier) {
    AddMultistringItem(CNfParameterMultistringItem(titles, value, identifier));
}

void CNfParameter::AddValueTitle(int value, const CStringAbbr& valueTitle) {
    const CNfTextGuard guard("AddValueTitle");
    for (ValueTitle& known : valueTitles) {
        if (known.value == value) {
            known.title = valueTitle;
            return;
        }
    }
    valueTitles.push_back({value, valueTitle});
}

void CNfParameter::RemoveAllMultistringItems() {
    SetMultistringList(nullptr);
}

CNfMultistringList CNfParameter::GetMultistringList() const {
    const CNfParameter& p = *GetTopMaster();
    const CGrabSimpleMutex guard(&NfMultistringLock(), "GetMultistringList");
    return p.items_;
}

void CNfParameter::SetMultistringList(CNfMultistringList list) {
    CNfParameter& p = *GetTopMaster();
    const CGrabSimpleMutex guard(&NfMultistringLock(), "SetMultistringList");
    std::swap(p.items_, list);  // the old one goes outside the lock
}

int CNfParameter::GetMultistringItemCount() const {
    return static_cast<int>(ItemsOf(GetMultistringList()).size());
}

CNfMultistringItemPtr CNfParameter::GetMultistringItem(int i) const {
    const CNfMultistringList list = GetMultistringList();
    if (i < 0 || i >= static_cast<int>(ItemsOf(list).size())) return nullptr;
    return {list, &(*list)[static_cast<size_t>(i)]};
}

CNfMultistringItemPtr CNfParameter::GetCurrentMultistringItem() const {
    const CNfMultistringList list = GetMultistringList();
    const CNfParameterMultistringItem* const item = FindByValue(ItemsOf(list), GetValue());
    return item ? CNfMultistringItemPtr(list, item) : nullptr;
}

int CNfParameter::FindMultistringIndex(int value) const {
    const CNfMultistringList list = GetMultistringList();
    const CNfParameterMultistringItem* const item = FindByValue(ItemsOf(list), value);
    return item ? static_cast<int>(item - list->data()) : -1;
}

CNfParameterMultistringItem& CNfParameter::GetMultiString(int i, CNfParameterMultistringItem& out, int) const {
    const CNfMultistringItemPtr item = GetMultistringItem(i);
    if (!item) {
        out.Clear();
        return out;
    }
    out = *item;
    const CNfTextGuard guard("GetMultiString");
    for (const ValueTitle& valueTitle : valueTitles) {
        if (valueTitle.value == out.Value1) out.Variants = valueTitle.title.Variants;
    }
    return out;
}

// Numbers go before titles, because value texts must read back even when an item is titled "1".
std::optional<int32_t> CNfParameter::ChoiceFromText(const std::string& text, bool isWhole) const {
    if (text.empty()) return std::nullopt;
    const CNfMultistringList list = GetMultistringList();
    const Items& items = ItemsOf(list);
    const bool byIdentifier = Has(NfFlag::StoreByIdentifier);
    const std::optional<int32_t> number = WholeNumber(text);

    const CNfParameterMultistringItem* item = byIdentifier ? FindByIdentifier(items, text) : nullptr;
    if (!item && number) item = FindByValue(items, *number);
    if (!item) item = FindByIdentifier(items, text);
    const auto findByTitle = [&](int compared) {
        const auto fits = [&](const auto& candidate) { return candidate.FindIndexByText(text.c_str(), compared) >= 0; };
        const auto found = std::find_if(items.begin(), items.end(), fits);
        // Sound devices and folders often begin alike, and a wrong one would go on the air.
        const bool mustBeAlone = byIdentifier && compared == -1;
        const bool isGood = found != items.end() && !(mustBeAlone && std::any_of(found + 1, items.end(), fits));
        return isGood ? &*found : nullptr;
    };
    if (!item) item = findByTitle(-2);                    // a whole variant
    if (!item && number && !byIdentifier) return number;  // the list may come later
    if (!item && !isWhole) item = findByTitle(-1);        // the beginning of one
    return item ? std::optional(item->Value1) : std::nullopt;
}

// --- The choice by identifier ----------------------------------------------------------------------------------------

std::string CNfParameter::IdentifierOf(int32_t raw) const {
    const CNfMultistringList list = GetMultistringList();
    const CNfParameterMultistringItem* const item = FindByValue(ItemsOf(list), raw);
    return item ? item->GetIdentifier() : std::string();
}

std::string CNfParameter::ChosenIdentifier() const {
    const int32_t raw = ReadRaw();
    {
        const CNfTextGuard guard("ChosenIdentifier");
        if (identifierRaw_ == raw && !identifier_.empty()) return identifier_;
    }
    return IdentifierOf(raw);  // the owner has changed its variable
}

void CNfParameter::KeepIdentifier(const std::string& identifier, int32_t raw) {
    const CNfTextGuard guard("KeepIdentifier");
    identifier_ = identifier;
    identifierRaw_ = raw;
}

std::string CNfParameter::StoredIdentifier() const {
    {
        const CNfTextGuard guard("StoredIdentifier");
        if (!storedIdentifier_.empty()) return storedIdentifier_;
    }
    return IdentifierOf(stored_);
}

void CNfParameter::KeepStored(const std::string& identifier, int32_t raw) {
    const CNfTextGuard guard("KeepStored");
    storedIdentifier_ = identifier;
    stored_ = raw;
}

// --- Changes of the list ---------------------------------------------------------------------------------------------

void CNfParameter::WidenRangeToItems() {
    if (controlType != nfmultistring && controlType != nfalarm) return;
    const CNfMultistringList list = GetMultistringList();
    for (const CNfParameterMultistringItem& item : ItemsOf(list)) {
        if (item.Value1 < minValue) minValue = item.Value1;
        if (item.Value1 > maxValue) maxValue = item.Value1;
    }
}

void CNfParameter::UpdateMultiStringListTo(const std::vector<CNfParameterMultistringItem>* items,
                                           CNfParameterCallback* sender) {
    if (items) SetMultistringList(std::make_shared<Items>(*items));
    RefreshAfterListChange(sender);
}

void CNfParameter::RefreshAfterListChange(CNfParameterCallback* sender) {
    if (linkMaster_) return GetTopMaster()->RefreshAfterListChange(sender);
    WidenRangeToItems();
    bool moved = false;
    if (Has(NfFlag::StoreByIdentifier)) {
        const std::string chosen = ChosenIdentifier(), stored = StoredIdentifier();
        const CNfMultistringList list = GetMultistringList();
        if (const CNfParameterMultistringItem* const item = FindByIdentifier(ItemsOf(list), chosen)) {
            moved = item->Value1 != ReadRaw();
            WriteRaw(item->Value1);
            KeepIdentifier(chosen, item->Value1);
        }
        if (const CNfParameterMultistringItem* const item = FindByIdentifier(ItemsOf(list), stored)) {
            KeepStored(stored, item->Value1);
        }
    }
    CompileGrayConditions();
    EvaluateGray();
    Notify(sender, NfKind::ListChanged);
    if (moved) TellChanged(sender, NfKind::Changed);
}
