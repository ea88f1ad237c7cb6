#include "nfguipages/pages/StandardPages.h"

#include "nfguipages/pages/VoDivPage_Message.h"
#include "nfguipages/pages/entry/VoDivPage_EditAdjust.h"
#include "nfguipages/pages/navigation/VoDivPage_Menu.h"
#include "nfguipages/pages/navigation/VoDivPage_SubCategories.h"
#include "nfguipages/pages/presets/VoDivPage_Load.h"
#include "nfguipages/pages/presets/VoDivPage_PresetMetadata.h"
#include "nfguipages/pages/presets/VoDivPage_Presets.h"
#include "nfguipages/pages/presets/VoDivPage_Save.h"

namespace nfgui {
namespace {

// Whatever the kind of its description.
class CGridPage final : public CVoDivPage {
    bool UsesBuilderItems() const override { return true; }
};

}  // namespace

std::unique_ptr<CVoDivPage> MakePageFor(const CVoDivPageBuilderParams& description) {
    switch (description.kind) {
        case PageKind::Plain:
            if (description.headed) return std::make_unique<CVoDivPage_Presets>();
            break;
        case PageKind::Load:
            return std::make_unique<CVoDivPage_Load>();
        case PageKind::Save:
            return std::make_unique<CVoDivPage_Save>();
        case PageKind::PresetMetadata:
            return std::make_unique<CVoDivPage_PresetMetadata>();
        case PageKind::Adjust:
            if (CVoDivPage_EditAdjust::Serves(description.host->GetAdjustParameter())) {
                return std::make_unique<CVoDivPage_EditAdjust>();
            }
            return std::make_unique<CVoDivPage_Adjust>();
        case PageKind::Menu:
            return std::make_unique<CVoDivPage_Menu>();
        case PageKind::SubCategories:
            return std::make_unique<CVoDivPage_SubCategories>();
        case PageKind::Message:
            return std::make_unique<CVoDivPage_Message>();
        default:
            if (auto page = description.host->MakePage(description.kind)) return page;
    }
    return std::make_unique<CGridPage>();
}

}  // namespace nfgui
