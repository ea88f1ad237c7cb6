#pragma once

#include <functional>
#include <optional>
#include <string>

#include "farview/base/Program.h"
#include "farview/launcher/ConnectionItem.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "platform/system/Registry.h"

namespace farview {

// What the launcher's controls hold.
struct UiState {
    int controlMode = -1;  // none chosen
    CConnectionItem fields;
};

// The saved connections and the launcher's own state. They lie in the registry, under a name that the option "key" can
// extend; with the option "ini_file" the list lies in that file and the rest in "MainWindow.ini".
//
// Several launchers may share one list: whatever another has saved is merged in before anything is written.
class CConnectionStore {
public:
    explicit CConnectionStore(const Program& program);  // reads it

    ConnectionList items;

    UiState RestoreUiState();
    CVirtualPreset_SectionContainer& GetWindowSettings();  // where the window's place is kept

    bool ReloadSettings();  // true when `items` has changed
    // False when not all of it could be saved. `saveWindow` enters the window's place in the window settings, once what
    // another launcher has saved is read.
    [[nodiscard]] bool Save(const UiState& state, const std::function<void()>& saveWindow = {});
    bool LacksKey() const { return !hasSavedPasswords_; }  // then because passwords could not be encrypted
    int GetReloadIntervalMs() const { return IsFileMode() ? 10000 : 125; }

private:
    bool IsFileMode() const { return !file_.empty(); }
    bool LoadFromRegistry();  // false when it holds nothing new
    bool SaveToRegistry();
    ConnectionList LoadItemList();
    void SaveItemList();
    CVirtualPreset_section& GetMain() { return *(IsFileMode() ? windowFile_ : text_).FindOrAddSection("Main"); }
    void SaveUiState(const UiState& state);

    const std::string file_, lockPath_, dumpPath_;
    const platform::RegistryKey key_;
    const std::string valueSuffix_;
    CVirtualPreset_file text_, windowFile_;
    std::optional<uint32_t> revision_;  // of the registry's text as last read or written
    ConnectionList stored_;             // likewise
    bool hasClearPassword_ = false, hasSavedPasswords_ = true;
};

}  // namespace farview
