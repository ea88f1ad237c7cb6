#pragma once

#include <memory>

#include "nfguilib/skins/SkinBase.h"

// The skins that there are. Each is made for the display scale and font settings of that moment.
namespace nfgui {

enum class GlisseoVariant { Green = 0, Olive = 1, Blue = 2 };

// Dark glossy faces on a blue-grey plate.
std::unique_ptr<CSkinBase> CreateBrennSkin();
// Grey faces on bright brushed metal, with an accent colour.
std::unique_ptr<CSkinBase> CreateGlisseoSkin(GlisseoVariant variant);
// Black and white with one small typeface, for a front panel's display.
std::unique_ptr<CSkinBase> CreateMonoSkin();

enum class BuildVariant { Standard, GL, KV, TX };

// What the program's start-up knows about the look; set before the first window is made.
struct SkinChoice {
    BuildVariant variant = BuildVariant::Standard;
    bool monochrome = false;  // option "monoskin"
};
void SetSkinChoice(SkinChoice choice);
SkinChoice GetSkinChoice();

// The skin of a window that was given none.
std::unique_ptr<CSkinBase> SelectDefaultSkin();

}  // namespace nfgui
