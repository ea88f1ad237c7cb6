#pragma once

#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "newframeworklib/tree/base/NfProductInfo.h"

class CNfCoreDescriptor;
class CNfPresetManager;
class CNfPresetProtection;

struct CNfInstanceDescriptor {
    int instance = 0;
    CNfTitle title;
};

// The instances of a tree and their cores. Null or 0 out of range.
class CNfObjectMgr_CoreDescriptorInterface {
public:
    virtual ~CNfObjectMgr_CoreDescriptorInterface() = default;
    virtual int GetInstanceCount() = 0;
    virtual int GetCoreCount(int instance) = 0;
    virtual CNfTitle* GetInstanceTitle(int instance) = 0;
    virtual CNfInstanceDescriptor* GetInstanceDescriptor(int instance) = 0;
    virtual CNfCoreDescriptor* FindCoreDescriptor(int instance, int core) = 0;
};

// The preset managers of a tree, which owns them; the position is the manager's id.
class CNfPresetManagerList {
public:
    CNfPresetManagerList();
    ~CNfPresetManagerList();

    int GetCount() const { return static_cast<int>(items_.size()); }
    CNfPresetManager* GetItem(int i) const;  // null out of range
    CNfPresetManager* FindByName(const char* name) const;
    CNfPresetManager* Add(std::unique_ptr<CNfPresetManager> manager);
    void Clear();

private:
    std::vector<std::unique_ptr<CNfPresetManager>> items_;
};

// The tree as everybody reads it: engine, web pages, remote GUI. It is complete once it is finalised; from then on any
// thread may read it without a lock. Look-ups by text ignore case, find the first and answer null when there is none.
class CNfObjectMgr : public CNfModelHoldings {
public:
    CNfObjectMgr();
    ~CNfObjectMgr() override;

    int GetParameterCount() const { return static_cast<int>(parameters_.size()); }
    CNfParameter* GetParameter(int index) const;  // by the number that the link uses
    CNfParameter* FindParameterByName(const char* key);
    CNfParameter* FindParameter(int instance, int core, const char* key);
    CNfParameter* FindParameterByPath(const char* text);  // object path, or a key
    CNfParameter* FindParameterByLookupName(const char* text);
    CNfParameter* FindParameterBySecondKey(const char* text);  // lookup name, else key, else path
    CNfParameterList* GetCoreParameterList(int instance, int core);
    CNfParameterList* GetLocalParameterList() { return &localParameters_; }  // those without an index
    void AddParameterToCoreList(CNfParameter* parameter, int instance, int core);

    CStringAbbr GetParameterFullTitle(const CNfParameter* parameter, bool withOwnTitle);
    std::string GetMenuLocation(const CNfParameter* parameter);  // "group - section"

    CNfProductInfo& GetProductInfo();
    CNfPresetManagerList& GetPresetManagers() { return presetManagers_; }
    uint32_t GetTimeOrigin() const { return timeOrigin_; }  // tick count when the tree was made

    // --- Idle: no program switches these on ---
    int GetPairIndex(int instance, int core) const;  // -1 out of range

protected:
    struct Core {
        CNfTitle title;
        CNfParameterList parameters;
        std::unique_ptr<CNfCoreDescriptor> descriptor;
        CNfPresetManager* presetManager = nullptr;
        CNfPresetProtection* presetProtection = nullptr;
    };
    struct Instance {
        CNfInstanceDescriptor descriptor;
        std::vector<std::unique_ptr<Core>> cores;
    };

    Instance* FindInstance(int instance) const;
    Core* FindCore(int instance, int core) const;
    Core& NeedCore(int instance, int core);  // makes it, and all before it
    void EnterByKey(CNfParameter* parameter);
    void BuildIndexes();  // lookup names and the look-ups by text

    std::vector<CNfParameter*> parameters_;  // an entry is null when its parameter has been deleted
    std::vector<std::unique_ptr<Instance>> instances_;
    CNfParameterList localParameters_;
    CNfProductInfo productInfo_;
    CNfPresetManagerList presetManagers_;

private:
    struct Indexes;
    std::unique_ptr<Indexes> indexes_;
    const uint32_t timeOrigin_;
};
