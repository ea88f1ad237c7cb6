#pragma once

#include <memory>

namespace nfgui {

class CVoDivPage;
struct CVoDivPageBuilderParams;

// The page object for a description, not yet created. Never null.
std::unique_ptr<CVoDivPage> MakePageFor(const CVoDivPageBuilderParams& description);

}  // namespace nfgui
