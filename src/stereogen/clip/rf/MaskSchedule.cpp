#include "stereogen/clip/rf/MaskSchedule.h"

#include <iterator>

MaskSchedule::Step MaskSchedule::step(int iteration) const {
    const int pass = iteration - first_with_slew;
    Step step = weighted ? weighted_step(pass) : plain_step(pass);
    step.shifted = step.shifted && pass % 2 != 0;
    step.measure = step.measure || !short_frames;
    return step;
}

// The last iterations are left to the clipping alone.
MaskSchedule::Step MaskSchedule::weighted_step(int pass) const {
    const int spare = iterations - first_with_slew - (iterations <= 8 ? 1 : iterations <= 10 ? 2 : 3);
    const int count = effort == 3 ? spare + 1 : effort == 2 ? (2 * spare + 6) / 3 : effort == 1 ? (spare + 2) / 2 : 1;
    const bool within = pass >= 0 && pass < count;
    return {.measure = within, .dense = pass >= 0 && pass == count - 1, .shifted = within};
}

MaskSchedule::Step MaskSchedule::plain_step(int pass) const {
    const int passes = iterations - first_with_slew;
    const int last = effort == 0 ? 0 : passes < 6 || effort == 1 ? 2 : passes > 7 && effort == 3 ? 7 : 4;
    return {.measure = pass >= 0 && pass <= last, .dense = pass == last, .shifted = pass >= 0 && pass < last};
}

float MaskSchedule::spread(int iteration) const {
    struct Line {
        int from;
        float slope, start = -0.3f;
    };
    constexpr int kFewestIterations = 3;
    constexpr Line kLines[] = {
        {2, 0.6667f, 0.3333f}, {2, 0.5f, 0.3f}, {2, 0.7f, -0.2f}, {3, 0.55f},  {3, 0.4f},  {3, 1.0f / 3},
        {3, 0.275f},           {3, 0.24f},      {3, 0.21f},       {4, 0.21f},  {4, 0.19f}, {4, 0.175f},
        {4, 0.165f},           {4, 0.155f},     {4, 0.145f},      {5, 0.145f}, {5, 0.14f}, {5, 0.13333334f}};
    const int index = iterations - kFewestIterations;
    if (index < 0 || index >= std::ssize(kLines)) return 1;
    const Line& line = kLines[index];
    return line.start + line.slope * static_cast<float>(iteration - line.from);
}
