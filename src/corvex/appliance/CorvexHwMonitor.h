#pragma once

#include <vector>

#include "platform/system/Sensors.h"

class CNfBuilder;
class CNfParameter;

// The computer's temperatures and fans, with an alarm for heat. A computer without sensors gets no parameters.
class CCorvexHwMonitor {
public:
    void Declare(CNfBuilder& tree, const std::vector<platform::Sensor>& sensors);  // into the open page
    void Update();                                                                 // every 2000 ms

private:
    struct Readout {
        platform::Sensor sensor;
        CNfParameter* parameter;  // owned by the tree, like the alarm
        bool isTooHot = false;
    };

    std::vector<Readout> readouts_;
    CNfParameter* alarm_ = nullptr;
};
