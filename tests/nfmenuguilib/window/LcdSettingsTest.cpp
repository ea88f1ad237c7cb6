#include "desktop/idle/SimulatedDesktop.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfmenuguilib/window/appliance/NfMenuCrystalFontz.h"
#include "nfmenuguilib/window/content/MenuSettings.h"
#include "platform/system/Registry.h"
#include "support/TempFolder.h"

namespace nfgui {
namespace {

using LcdSettings = CTempFolderTest;

int32_t ReadLevel(const char* name) {
    CRegistryHandler key;
    key.SetVolatile(true);
    key.SetRootKey(platform::RegistryRoot::LocalMachine);
    return key.OpenKey(nullptr, serialcommdev::LcdKey::kPath) ? key.ReadDword(name, -1) : -1;
}

TEST_F(LcdSettings, ReachTheModuleAndTheSettingsFile) {
    platform::SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile");
    platform::CSimulatedDesktop desktop;
    const CGuiSession session(desktop);
    CVirtualPreset_file file;
    CVirtualPreset_item::SetInt(file.FindOrAddItem("CfDisplay", "cf_contrast"), 100);
    CMenuSettings settings(file);
    CNfMenuCrystalFontz lcd(settings);
    EXPECT_EQ(ReadLevel("contrast"), 190);
    EXPECT_EQ(ReadLevel("backlight"), 40);

    lcd.SetScreenOn(false);
    settings.GetList().FindByName("cf_backlight")->SetValue(nullptr, 70, NF_CLIENT);
    desktop.RunPending();
    EXPECT_EQ(ReadLevel("backlight"), 0);
    lcd.SetScreenOn(true);
    EXPECT_EQ(ReadLevel("backlight"), 70);
    EXPECT_EQ(CVirtualPreset_item::GetInt(file.FindItem("CfDisplay", "cf_backlight")), 70);
}

}  // namespace
}  // namespace nfgui
