#include "nfmenuguilib/window/appliance/NfMenuCrystalFontz.h"

#include "nfmenuguilib/window/content/MenuSettings.h"

namespace nfgui {
namespace {

constexpr const char* kSection = "CfDisplay";
constexpr MenuSettingRow kBacklight = {
    "cf_backlight", "cf_backlight", "Backlight: %.0f|Backlt: %.0f|Bklt: %.0f|Bklt %.0f", 0, 100, 40};
constexpr MenuSettingRow kContrast = {
    "cf_contrast", "cf_contrast", "Contrast: %.0f|Contr: %.0f|Cont: %.0f|Cont %.0f", 0, 100, 50};
constexpr int kLeastModuleContrast = 90;

}  // namespace

CNfMenuCrystalFontz::CNfMenuCrystalFontz(CMenuSettings& settings)
    : backlight_(settings.Add(kSection, kBacklight)), contrast_(settings.Add(kSection, kContrast)) {
    module_.Open();
    WriteLevels();
    watch_.Watch(&backlight_);
    watch_.Watch(&contrast_);
}

void CNfMenuCrystalFontz::SetScreenOn(bool on) {
    isScreenOn_ = on;
    WriteLevels();
}

void CNfMenuCrystalFontz::WriteLevels() {
    module_.SetBacklight(isScreenOn_ ? backlight_.GetValue() : 0);
    module_.SetContrast(kLeastModuleContrast + contrast_.GetValue());
}

}  // namespace nfgui
