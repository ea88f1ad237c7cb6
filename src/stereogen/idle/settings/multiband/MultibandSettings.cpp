#include "stereogen/idle/settings/multiband/MultibandSettings.h"

namespace {

constexpr BandSplitSet::Selectors kSelectors[MultibandSettings::kSets] = {
    {.bass_family = true},
    {.bass_family = true, .three_band_bass = true},
    {.single_band = true},
    {.mode = 1, .gain_controls = true},
    {.seven_band = true},
    {.nine_band = true, .mode = 1, .gain_controls = true, .limit_controls = false},
    {}};

}  // namespace

MultibandSettings::MultibandSettings() {
    for (int i = 0; i < kSets; ++i) sets[i] = BandSplitSet::Create(kSelectors[i]);
    sets[kWide].ApplyWideTuning();
    burst_limit.flags = {.second_domain = true, .burst = true};
    burst_limit.ApplyDefaults(sets[kSingleBand].bands[1].core);

    auto& [first, second, third, fourth, fifth] = single_bands;
    first.gain.emplace().Init(1, first.core);
    first.limit.emplace().Attach(first.core, false, false);
    second.gain.emplace().Init(0, second.core);
    second.limit.emplace().Attach(second.core, false, false);
    third.limit.emplace().Attach(third.core, true, true);

    fourth.limit.emplace().Attach(fourth.core, false, true);
    fourth.limit->l27 = 99;
    fourth.core.gains[4] = 24;

    fifth.limit.emplace().Attach(fifth.core, false, false);
    fifth.limit->l16 = 10;
    fifth.core.c2 = 10, fifth.core.c3 = 12, fifth.core.c4 = 37.5f;
    fifth.core.core_mode = 9;
    fifth.core.long_limit = 20000;
}

std::shared_ptr<const MultibandSettings> MultibandSettings::defaults() {
    static const auto shared = std::make_shared<const MultibandSettings>();
    return shared;
}
