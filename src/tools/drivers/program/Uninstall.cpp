// The library with which an installer cleans up drivers and services. Every function answers 1 for success, else 0.

#include <algorithm>
#include <cstdint>
#include <vector>

#include "drivers/DriverTools.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"

#define EXPORT extern "C" __attribute__((visibility("default"))) int32_t

using namespace drivers;
using platform::CDriverStore;

namespace {

bool DeleteEvenIfReadOnly(const CDriverStore& store, const std::string& path) {
    if (!store.MakeWritable(path)) Trace("Failed to set attributes of the file");
    const bool isDeleted = store.Delete(path);
    Trace(isDeleted ? "Delete done successfully." : "Failed to delete file");
    return isDeleted;
}

bool HasHardwareId(const CDriverStore::Device& device, const std::string& wanted) {
    return std::ranges::any_of(device.hardwareIds, [&](const std::string& id) {
        Trace(id);
        return EqualNoCase(id, wanted);
    });
}

std::vector<std::string> FindDescriptions(const CDriverStore& store, const std::string& text,
                                          const std::string& section, const std::string& key) {
    constexpr size_t kLongestValue = 259;
    Trace("Find First");
    std::vector<std::string> found;
    for (const std::string& path : store.ListDescriptions()) {
        if (!WildcardMatchNoCase("*.inf", path)) continue;
        const std::string value = ReadProfileText(store.OnThisComputer(path), section, key).value_or("");
        if (value.size() > kLongestValue || !EqualNoCase(value, text)) continue;
        Trace("Found file : " + path);
        found.push_back(path);
    }
    return found;
}

}  // namespace

EXPORT DeleteReadOnlyFile(const char* path) {
    Trace("DeleteReadOnlyFile:");
    Trace(TextOf(path));
    const auto store = OpenStore();
    return store && DeleteEvenIfReadOnly(*store, TextOf(path));
}

EXPORT DeleteThisService(const char* name) {
    const auto store = OpenStore();
    if (!store || !store->HasServices()) {
        Trace("Failed to open Service Manager");
        return 0;
    }
    Trace("Opened Service Manager");
    bool isDeleted = false;
    if (store->HasService(TextOf(name))) {
        Trace("Opened Service");
        isDeleted = store->DeleteService(TextOf(name));
        Trace(isDeleted ? "Deleted Service" : "Failed to Delete Service!");
        Trace("Closing Service");
    } else {
        Trace("Failed to open Service!");
    }
    Trace("Closing Service Manager");
    return isDeleted;
}

EXPORT FindExistingDevice(const char* hardwareId) {
    const std::string id = TextOf(hardwareId);
    Trace("FindExistingDevice:");
    Trace(id);
    const auto store = OpenStore();
    const auto devices = store ? store->ListDevices() : std::nullopt;
    return devices && std::ranges::any_of(*devices, [&](const auto& device) { return HasHardwareId(device, id); });
}

// Also 1 when there is no such device.
EXPORT FindAndRemoveExistingDevice(const char* hardwareId) {
    const std::string id = TextOf(hardwareId);
    Trace("FindAndRemoveExistingDevice:");
    Trace(id);
    const auto store = OpenStore();
    const auto devices = store ? store->ListDevices() : std::nullopt;
    if (!devices) return 0;
    for (const CDriverStore::Device& device : *devices) {
        if (!HasHardwareId(device, id)) continue;
        if (!store->RemoveDevice(device)) return 0;
        Trace(id);
    }
    return 1;
}

// Deletes the descriptions of all drivers in which the key has this text. 1 when the search ran, whatever came of it.
EXPORT SearchAndRemoveInf(const char* text, const char* section, const char* key) {
    Trace("SearchAndRemoveInf:");
    const std::string arguments[] = {TextOf(text), TextOf(section), TextOf(key)};
    const auto store = OpenStore();
    if (!store || std::ranges::any_of(arguments, &std::string::empty)) {
        Trace("text Searching is not done");
        return 0;
    }
    std::ranges::for_each(arguments, Trace);
    const std::vector<std::string> found = FindDescriptions(*store, arguments[0], arguments[1], arguments[2]);
    Trace("DeleteAllFiles: ");
    for (const std::string& path : found) {
        Trace("Deleting file: " + path);
        DeleteEvenIfReadOnly(*store, path);
    }
    return 1;
}
