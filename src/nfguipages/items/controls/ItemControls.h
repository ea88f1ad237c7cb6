#pragma once

#include <memory>

namespace nfgui {

class CItemControl;
class CVoDivItem;

std::unique_ptr<CItemControl> MakeSliderControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeCouplerControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeToggleControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeCommandControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeChoiceControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeEditControl(CVoDivItem& item);
std::unique_ptr<CItemControl> MakeTextControl(CVoDivItem& item);  // also for a heading

enum CopyCommand { kCopyValue = 49034930, kCopyTitle, kCopyPath, kCopyPathWithValue };

}  // namespace nfgui
