#include "nfguipages/pages/StandardPages.h"

#include "nfguipages/pages/VoDivPage_Message.h"
#include "nfguipages/pages/navigation/VoDivPage_Menu.h"
#include "nfguipages/pages/navigation/VoDivPage_SubCategories.h"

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
            break;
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
