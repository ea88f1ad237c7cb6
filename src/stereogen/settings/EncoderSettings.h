#pragma once

// Set in the encoders before every block, from ModeSettings and the feed.
struct EncoderSettings {
    float pilot_level = 0;         // percent; 0 in mono
    float rds_level = 0;           // percent
    bool shaping_allowed = false;  // sideband shaping needs this and shaping_on
    bool mask_alt = false;         // RF mask with its short schedule
    float gain = 1;                // kept, not read
    int shaping_mode = 3;
    bool mask_on = false;  // RF mask in the composite passes
    bool pilot_enabled = false;
    bool rds_enabled = false;
    bool shaping_on = false;      // the composite is clipped as a whole
    bool rotate_allowed = false;  // quadrature component may be used
    bool composite_on = false;    // anything but plain audio in the composite
    bool generator_flag = false;  // copied from the RDS generator
    bool mono = false;
    bool keep_subcarrier = true;   // stereo paths stay although mono
    float quad_cutoff_hz = 16000;  // low-pass of the quadrature component

    bool operator==(const EncoderSettings&) const = default;
};
