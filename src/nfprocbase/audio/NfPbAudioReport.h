#pragma once

#include <string>
#include <vector>

// How the last start of a sound device went, for those who tell the operator.
struct CNfPbAudioReport {
    struct Output {
        int deviceChannel = 0;   // from 0
        std::string key, title;  // of the engine's channel that it carries
    };

    std::string name;             // empty: no device is chosen, or it has not been started yet
    std::string failure;          // why it does not run; empty when it does
    int rateHz = 0;               // the device's own; 0 when it does not run
    std::vector<Output> outputs;  // those in use, in the device's order
    int dropouts = 0;             // times that blocks were lost or the device was started again, since the first start
    bool isTest = false;          // it plays its test tones, and nothing of the engine
};
