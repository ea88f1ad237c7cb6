#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "newframeworklib/settings/VirtualPresetManager.h"

namespace nfgpio {

// The scripts of one folder, a file "NAME.task" each. A name that comes from outside is only compared with the list,
// without regard to case; it becomes a path only when it is stored, and must be valid then. Any thread.
class CTaskStore {
public:
    CTaskStore(const std::string& folder, int maxBytes);  // the folder ends with a separator

    static bool IsValidName(std::string_view name);
    int GetMaxBytes() const { return maxBytes_; }

    bool Refresh();                             // reads the folder; true when the names have changed
    std::vector<std::string> GetNames() const;  // sorted
    std::optional<std::string> Find(const std::string& name) const;  // as the list spells it

    std::optional<std::string> Read(const std::string& name) const;
    // Both reach the disk at once, so that every backup has them. The list follows with the next Refresh.
    [[nodiscard]] bool Write(const std::string& name, const std::string& utf8);
    [[nodiscard]] bool Delete(const std::string& name);

    // --- Idle: no program switches these on ---
    CVirtualPresetManager& GetFiles() { return files_; }  // one object for each script that there is or was, unread

private:
    std::string PathOf(const std::string& name) const;

    const int maxBytes_;
    CVirtualPresetManager files_;
    mutable std::mutex mutex_;
    std::vector<std::string> names_;
};

}  // namespace nfgpio
