#include "stereogen/feed/StGenSettings.h"

void StGenSettings::set_up(const StGenSetup& setup) {
    *this = {.worker_threads = setup.worker_threads, .affinity = setup.affinity};
    chain.lower_chain_rate = setup.lower_chain_rate;
    chain.clip.short_mask = setup.short_rf_frames;
    chain.clip.fine_frames = !setup.short_rf_frames;
    chain.clip.warm_up_passes = setup.lower_chain_rate ? 2 : setup.short_rf_frames ? 3 : 6;
    chain.output_kind.composite = setup.mode != 2;
    chain.output_kind.pilot = chain.output_kind.clip_composite = chain.mode.rds_on = setup.mode == 0;
    chain.output_kind.always_composite = setup.mode == 1;
    if (setup.mode == 2) {
        chain.output_kind.left_right = chain.output_kind.uneven_peaks = true;
        chain.output_kind.keep_emphasis = chain.output_kind.clip_sum_and_difference = false;
    }
}
