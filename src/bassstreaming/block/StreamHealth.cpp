#include "bassstreaming/block/StreamHealth.h"

#include <utility>

namespace bassstreaming {

std::vector<const char*> CStreamHealth::Check(const Facts& facts) {
    const std::pair<bool, const char*> checks[] = {
        {!facts.isPlaying, "may be in trouble because it's not connected"},
        {facts.rate1sPercent < 50, "may be in trouble because receive speed fast average is below 50%"},
        {facts.rate5sPercent < 90, "may be in trouble because receive speed slow average is below 90%"},
        {facts.playFillPercent < 85, "may be in trouble because fast buffer percentage is below 85%"}};
    std::vector<const char*> warnings;
    if (!isInTrouble_) {
        for (const auto& [fails, warning] : checks) {
            if (fails) warnings.push_back(warning);
        }
        if (!warnings.empty()) isInTrouble_ = true;
    } else if (facts.isPlaying && facts.playFillPercent > 90) {  // a full back buffer is no sign of recovery
        isInTrouble_ = false;
    }
    if (facts.playFillPercent < 25 && !isPanicking_.exchange(true)) {
        warnings.push_back("is panicking because less than 25% play buffer is remaining");
    }
    if (facts.playFillPercent > 50) isPanicking_ = false;
    return warnings;
}

}  // namespace bassstreaming
