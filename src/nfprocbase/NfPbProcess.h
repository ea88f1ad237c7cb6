#pragma once

#include <string>

class CLogMgrClient;
class CNfBuilder;
class CNfProcBaseHooks;
class CNfProcBaseInitStruct;
class CStringAbbr;

// Names of this computer in its network.
struct NfHostInfo {
    std::string hostName, mainAddress, mainAdapter;
    std::string audioAdapter;  // carries audio over IP; empty: none
};

// What the blocks of the process host know of their process. Filled by the host before it makes them; everything that
// is referred to outlives them.
struct CNfPbProcess {
    const CNfProcBaseInitStruct* setup = nullptr;
    CNfProcBaseHooks* hooks = nullptr;
    CLogMgrClient* log = nullptr;  // "Startup"; may be absent
    std::string homeFolder;        // ends with a separator
    std::string uniqueName;        // begins the names of its files
    std::string commandLine;
    NfHostInfo hostInfo;
    bool startedByService = false;  // also with "run"

    // The name by which other programs find this one, and which only one process can hold. It is the unique name,
    // unless the option "lock_name" tells engines of one name in different folders apart.
    std::string GetLockName() const;
    std::string GetFilePath(const std::string& name) const { return homeFolder + uniqueName + " - " + name; }
    std::string GetLogFolder() const { return homeFolder + "log/"; }
    std::string GetDumpFolder() const { return homeFolder + "dump/"; }
    std::string GetTracePath() const { return GetFilePath("startup.log"); }
    std::string GetConfigOptionsPath() const;
    std::string GetConfigOptionsSection() const;
    std::string GetVolatileRegistryKey() const;  // forgotten when the computer restarts
};

// The host's section of the program's own settings file.
inline constexpr char kMasterIniSection[] = "NfProcBase_Master";

// How a block's groups stand on a page that the product lays out.
struct CNfPbGroupPlacement {
    int itemsPerColumn = 4;
    bool useSubGroup = false;  // a section of the present group instead of a group
    bool keepTitle = false;    // the product has titled the group already
};
void PlaceGroup(CNfBuilder& tree, const CNfPbGroupPlacement& placement, const CStringAbbr& title, const char* key);
