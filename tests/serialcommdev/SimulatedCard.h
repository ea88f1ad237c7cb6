#pragma once

#include <string>
#include <vector>

#include "support/SimulatedDevice.h"

class CSimulatedCard : public CSimulatedDevice {
public:
    explicit CSimulatedCard(const std::string& port, const std::vector<std::string>& options = {})
        : CSimulatedDevice(CARD_SIMULATOR, port, options) {}
};
