#include "nfguilib/skins/Skins.h"

#include "nfguilib/skins/brenn/BrennSkin.h"
#include "nfguilib/skins/glisseo/GlisseoSkin.h"
#include "nfguilib/skins/mono/MonoSkin.h"

namespace nfgui {
namespace {

SkinChoice processChoice;

}  // namespace

std::unique_ptr<CSkinBase> CreateBrennSkin() {
    return std::make_unique<CBrennSkin>();
}
std::unique_ptr<CSkinBase> CreateGlisseoSkin(GlisseoVariant variant) {
    return std::make_unique<CGlisseoSkin>(variant);
}
std::unique_ptr<CSkinBase> CreateMonoSkin() {
    return std::make_unique<CMonoSkin>();
}

void SetSkinChoice(SkinChoice choice) {
    processChoice = choice;
}
SkinChoice GetSkinChoice() {
    return processChoice;
}

std::unique_ptr<CSkinBase> SelectDefaultSkin() {
    if (processChoice.variant == BuildVariant::GL) return CreateGlisseoSkin(GlisseoVariant::Green);
    if (processChoice.monochrome) return CreateMonoSkin();
    if (processChoice.variant == BuildVariant::KV) return CreateGlisseoSkin(GlisseoVariant::Olive);
    if (processChoice.variant == BuildVariant::TX) return CreateGlisseoSkin(GlisseoVariant::Blue);
    return CreateBrennSkin();
}

}  // namespace nfgui
