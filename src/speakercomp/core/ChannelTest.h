#pragma once

#include <cstdint>

// For comparing the loudspeakers of a 5.1 system: the programme is moved to one or two of them.
//    1 to 8    left and right, to a pair          9 to 16   their mean, to the same pairs
//   17 to 21   their sum, to one loudspeaker     22 to 26   all five, to one loudspeaker
//   27 to 34   all five, to the same pairs
namespace speakercomp {

inline constexpr int kChannelTestChannels = 6;

// In place. Any other routing leaves the channels alone.
void RouteChannelTest(int routing, int32_t* const* channels, int count);

}  // namespace speakercomp
