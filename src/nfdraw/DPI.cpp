#include "nfdraw/DPI.h"

#include <algorithm>
#include <atomic>

#include "nfcommonlib/system/settings/OptionTexts.h"

namespace nfdraw {
namespace {

constexpr int kNotSet = 0;
std::atomic<int> processDpi{kNotSet};

}  // namespace

void CDPI::Initialise(std::string_view commandLine, int screenDpiX, int screenDpiY) {
    if (processDpi != kNotSet) return;
    SetDpi(HasOption(commandLine, "DPI") ? GetOptionInt(commandLine, "DPI", kLeastDpi)
                                         : std::max(screenDpiX, screenDpiY));
}

void CDPI::SetDpi(int dpi) {
    processDpi = std::clamp(dpi, kLeastDpi, kMostDpi);
}

float CDPI::GetScale() {
    return static_cast<float>(std::max(processDpi.load(), kLeastDpi)) / kLeastDpi;
}

}  // namespace nfdraw
