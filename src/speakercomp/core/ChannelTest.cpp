#include "speakercomp/core/ChannelTest.h"

#include <utility>

#include "glisseo/math/SampleConversion.h"
#include "speakercomp/core/SpeakerCompSettings.h"

namespace speakercomp {
namespace {

enum FirstRouting : int {
    kStereoToPair = 1,
    kMeanToPair = 9,
    kSumToOne = 17,
    kAllToOne = 22,
    kAllToPair = 27,
    kEnd = 35
};

constexpr std::pair<Position, Position> kPairs[] = {
    {kLeftFront, kRightFront},       {kLeftFront, kCenter},        {kCenter, kRightFront},
    {kLeftSurround, kRightSurround}, {kLeftSurround, kLeftFront},  {kRightFront, kRightSurround},
    {kLeftFront, kRightSurround},    {kLeftSurround, kRightFront},
};
constexpr Position kSingles[] = {kLeftFront, kRightFront, kCenter, kLeftSurround, kRightSurround};

constexpr int64_t Minus3Db(int64_t sample) {
    return sample * 2867 >> 12;
}

}  // namespace

void RouteChannelTest(int routing, int32_t* const* channels, int count) {
    if (routing < kStereoToPair || routing >= kEnd) return;
    for (int i = 0; i < count; ++i) {
        const int64_t left = channels[kLeftFront][i], right = channels[kRightFront][i];
        int64_t all = 0;
        for (const Position position : kSingles) all += channels[position][i];
        all >>= 1;
        for (int channel = 0; channel < kChannelTestChannels; ++channel) channels[channel][i] = 0;

        const auto toOne = [&](int index, int64_t sample) { channels[kSingles[index]][i] = ClampToInt32(sample); };
        const auto toPair = [&](int index, int64_t first, int64_t second) {
            channels[kPairs[index].first][i] = ClampToInt32(first);
            channels[kPairs[index].second][i] = ClampToInt32(second);
        };
        if (routing < kMeanToPair) {
            toPair(routing - kStereoToPair, left, right);
        } else if (routing < kSumToOne) {
            toPair(routing - kMeanToPair, (left + right) >> 1, (left + right) >> 1);
        } else if (routing < kAllToOne) {
            toOne(routing - kSumToOne, Minus3Db(left + right));
        } else if (routing < kAllToPair) {
            toOne(routing - kAllToOne, all);
        } else {
            toPair(routing - kAllToPair, Minus3Db(all), Minus3Db(all));
        }
    }
}

}  // namespace speakercomp
