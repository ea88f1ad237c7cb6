#pragma once

// Measuring the RF spectrum is the dearest step of an iteration, so only some of them do it. Iterations count from 1.
struct MaskSchedule {
    struct Step {
        bool measure = false;
        bool dense = false;    // frames closer together; for the last measurement of a block
        bool shifted = false;  // frames between those of the measurement before
    };

    Step step(int iteration) const;

    int iterations = 0;
    int first_with_slew = 0;
    int effort = 3;  // 0 to 3

    // --- Idle: no program sets these, so their defaults hold ---
    bool weighted = true;      // off: late iterations clip no harder
    bool short_frames = true;  // with long frames every iteration measures

    // How much of a long frame is marked by its excess: little at first, all of it at the end.
    float spread(int iteration) const;

private:
    Step weighted_step(int pass) const;
    Step plain_step(int pass) const;
};
