#include "snmp/items/MibwrightItemList.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "snmp/items/XMLFile.h"

namespace snmp {
namespace {

bool IsElement(const CXMLElement& node, std::string_view name) {
    return node.type == CXMLElement::Type::Element && EqualNoCase(node.name, name);
}

std::string TextOf(const CXMLElement& element) {
    return element.children.empty() ? "" : element.children.front().name;
}

const Oid& FullOidOf(const std::unique_ptr<CMibwright_Item>& item) {
    return item->fullOid;
}

CMibwright_Item_Trap ReadTrap(const CXMLElement& element) {
    CMibwright_Item_Trap trap;
    for (const CXMLElement& child : element.children) {
        if (IsElement(child, "value")) trap.valueText = TextOf(child);
        if (IsElement(child, "devtitle")) trap.deviceTitle = TextOf(child);
        if (IsElement(child, "id")) trap.specificId = AtoiOrZero(TextOf(child).c_str());
    }
    trap.value = AtoiOrZero(trap.valueText.c_str());
    return trap;
}

}  // namespace

CMibwright_ItemList::CMibwright_ItemList()
    : index_(*this, [](CMibwright_Item* item) { return item->humanPath.c_str(); }) {}

void CMibwright_ItemList::Read(const CXMLElement& fileRoot) {
    for (const CXMLElement& child : fileRoot.children) {
        if (IsElement(child, "global")) ReadGlobals(child);
        if (IsElement(child, "item")) ReadItem(child);
    }
    for (const auto& item : items_) item->Finish(globals_);
    std::ranges::stable_sort(items_, {}, FullOidOf);
    index_.Invalidate();
}

void CMibwright_ItemList::ReadGlobals(const CXMLElement& element) {
    for (const CXMLElement& child : element.children) {
        if (IsElement(child, "oid")) globals_.root = ParseOid(TextOf(child));
        if (IsElement(child, "trap_oid")) globals_.trapRoot = ParseOid(TextOf(child));
        if (IsElement(child, "trap_model") && EqualNoCase(TextOf(child), "flat")) globals_.flatTraps = true;
    }
}

void CMibwright_ItemList::ReadItem(const CXMLElement& element) {
    CMibwright_Item& item = *items_.emplace_back(std::make_unique<CMibwright_Item>());
    for (const CXMLElement& child : element.children) {
        if (IsElement(child, "internal")) MakeInternal(item, TextOf(child));
        if (IsElement(child, "humanpath")) item.humanPath = TextOf(child);
        if (IsElement(child, "type")) item.isText = EqualNoCase(TextOf(child), "string");
        if (IsElement(child, "devtitle")) item.deviceTitle = TextOf(child);
        if (IsElement(child, "oid")) item.ownOid = ParseOid(TextOf(child));
        if (IsElement(child, "trap")) item.traps.push_back(ReadTrap(child));
    }
}

void CMibwright_ItemList::MakeInternal(CMibwright_Item& item, const std::string& name) {
    item.humanPath = "snmp_internal/" + name;
    item.isInternal = true;
    if (EqualNoCase(name, "software_link")) linkItems_.softwareLink = &item;
    if (EqualNoCase(name, "software_link_failure")) linkItems_.softwareLinkFailure = &item;
    if (EqualNoCase(name, "heartbeat")) linkItems_.heartbeat = &item;
}

const CMibwright_Item* CMibwright_ItemList::FindByOid(const Oid& name) const {
    const auto found = std::ranges::lower_bound(items_, name, {}, FullOidOf);
    return found != items_.end() && (*found)->fullOid == name ? found->get() : nullptr;
}

const CMibwright_Item* CMibwright_ItemList::FindNext(const Oid& name) const {
    const auto found = std::find_if(std::ranges::upper_bound(items_, name, {}, FullOidOf), items_.end(),
                                    [](const auto& item) { return !item->IsHidden() && item->IsAnswerable(); });
    return found != items_.end() ? found->get() : nullptr;
}

}  // namespace snmp
