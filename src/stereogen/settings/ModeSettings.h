#pragma once

// What the operator sets of the composite itself, and what the programme asks of it.
struct ModeSettings {
    bool mono = false;            // the programme is mono: no pilot
    bool keep_subcarrier = true;  // in mono too, for as long as the station has a pilot
    float pilot_level = 9;        // percent
    bool rds_on = true;
    float rds_level = 4.5f;         // percent
    bool high_pass_filter = false;  // at 30 Hz
    bool full_clipper = true;       // FM Output Mode: the clipper minds the RF mask
};
