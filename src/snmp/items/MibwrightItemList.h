#pragma once

#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/data/lists/SortedLookup.h"
#include "snmp/items/MibwrightItem.h"

namespace snmp {

struct CXMLElement;

// The items that show the state of the link to the engine; each may be absent.
struct LinkItems {
    CMibwright_Item* softwareLink = nullptr;         // 0 connected, 1 lost
    CMibwright_Item* softwareLinkFailure = nullptr;  // 1 while the engine is silent
    CMibwright_Item* heartbeat = nullptr;            // set to 0 regularly while the engine lives
};

// The items of an item file, in the order of their OIDs:
//
//     <global><oid>1.3.6.1.4.1.9999.1</oid><trap_oid>1.3.6.1.4.1.9999.2</trap_oid></global>
//     <item><humanpath>/silence</humanpath><oid>2.1</oid><trap><value>1</value><id>5</id></trap></item>
//     <item><humanpath>/preset</humanpath><type>string</type><oid>2.2</oid></item>
//     <item><internal>heartbeat</internal><trap><value>**any**</value></trap></item>
class CMibwright_ItemList final : private CBinarySearchManagerCallback<CMibwright_Item*> {
public:
    CMibwright_ItemList();

    void Read(const CXMLElement& fileRoot);  // once

    const std::vector<std::unique_ptr<CMibwright_Item>>& GetItems() const { return items_; }
    const Oid& GetRoot() const { return globals_.root; }
    const LinkItems& GetLinkItems() const { return linkItems_; }

    // Null when there is none.
    CMibwright_Item* FindByHumanPath(const std::string& path) { return index_.FindNoCase(path.c_str()); }
    const CMibwright_Item* FindByOid(const Oid& name) const;
    // The next step of a walk, which passes over hidden items and those without a value.
    const CMibwright_Item* FindNext(const Oid& name) const;

private:
    int GetCount() override { return static_cast<int>(items_.size()); }
    CMibwright_Item* GetItem(int index) override { return items_[index].get(); }

    void ReadGlobals(const CXMLElement& element);
    void ReadItem(const CXMLElement& element);
    void MakeInternal(CMibwright_Item& item, const std::string& name);

    ItemGlobals globals_;
    std::vector<std::unique_ptr<CMibwright_Item>> items_;
    LinkItems linkItems_;
    CBinarySearchManager<CMibwright_Item*> index_;
};

}  // namespace snmp
