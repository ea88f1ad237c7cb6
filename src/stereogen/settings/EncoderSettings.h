#pragma once

// Set in the encoders before every block, from ModeSettings.
struct EncoderSettings {
    float pilot_level = 0;  // percent; 0 in mono
    bool rds_enabled = false;
    float rds_level = 0;  // percent
    bool mono = false;
    bool keep_subcarrier = true;   // in mono too
    bool mask_on = false;          // RF mask in the composite passes
    float quad_cutoff_hz = 16000;  // low-pass of the quadrature component; the clipper sets its own

    // --- Idle: no program sets these, so their defaults hold ---
    bool pilot_enabled = true;
    bool rotate_allowed = true;  // the quadrature component may be used
    bool mask_alt = false;       // RF mask with its short schedule
    bool shapes_sidebands = false;
    int shaping_mode = 3;

    bool operator==(const EncoderSettings&) const = default;
};
