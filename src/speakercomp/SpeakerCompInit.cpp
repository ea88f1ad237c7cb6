#include "speakercomp/SpeakerCompInit.h"

#include <algorithm>

namespace speakercomp {

void SpeakerCompInit::UseStereoNames() {
    channelNames[kLeftFront] = MakeTitle("Left|L");
    channelNames[kRightFront] = MakeTitle("Right|Rght|R");
    pairNames[0] = MakeTitle("L/R");
}

int SpeakerCompInit::GetChannelCount() const {
    const int created = std::clamp(channelCount, 1, kMaxChannels);
    return activeChannelCount > 0 ? std::min(activeChannelCount, created) : created;
}

}  // namespace speakercomp
