#include "nfguipages/window/PickSkin.h"

#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/skins/Skins.h"

namespace nfgui {

std::unique_ptr<CSkinBase> PickSkin(CNfObjectMgr& tree, int requestedIndex) {
    if (GetSkinChoice().monochrome) return CreateMonoSkin();
    switch (requestedIndex != 0 ? requestedIndex : tree.GetProductInfo().skin) {
        case 2:
            return CreateGlisseoSkin(GlisseoVariant::Green);
        case 3:
            return CreateGlisseoSkin(GlisseoVariant::Olive);
        case 4:
            return CreateGlisseoSkin(GlisseoVariant::Blue);
        default:
            return CreateBrennSkin();
    }
}

}  // namespace nfgui
