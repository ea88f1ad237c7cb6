#pragma once

// Frame lengths and rates on the way through the generator. A frame shares overlap samples with the one before.
struct FrameworkGeometry {
    struct Frame {
        int length = 4096;
        int overlap = 2048;
        float rate = 48000;  // Hz

        Frame faster(int factor) const {
            return {length * factor, overlap * factor, rate * static_cast<float>(factor)};
        }
        bool operator==(const Frame&) const = default;
    };

    int order = 12;         // log2 of the chain's frame length
    Frame decimated;        // the input at the rate from which the chain's is made
    Frame chain;            // the same time in 2^order samples
    int input_factor = 1;   // rate of the input over decimated: 1, 2 or 4
    int output_factor = 1;  // rate of the output over decimated, and of the composite over the chain
    bool wide = false;      // idle: window masks for sideband shaping

    Frame input() const { return decimated.faster(input_factor); }
    Frame output() const { return decimated.faster(output_factor); }
    Frame composite() const { return chain.faster(output_factor); }  // as the clipper works on it

    bool operator==(const FrameworkGeometry&) const = default;
};
