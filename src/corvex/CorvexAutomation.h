#pragma once

#include <string>
#include <vector>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfgpio/NfCommonGPIO.h"

class CCorvexSonaplex;

// Contacts, dayparts and task scripts, and what this engine lets them do.
class CCorvexAutomation : private nfgpio::CNfCommonGPIO_Callback {
public:
    explicit CCorvexAutomation(CCorvexSonaplex& sonaplex) : sonaplex_(sonaplex) {}

    // --- While the tree is built ---
    void OfferPresets(const CNfBuilderContext& core) { presetCores_.push_back(core); }
    // Two more cores in the instance of those. Behind the system's pages, since an action wakes the front panel.
    void Declare(CNfBuilder& tree, CNfHttp* http, const std::string& homeFolder);

    void Start();  // the settings are loaded
    void RequestStop() { gpio_.SuspendTimers(); }
    void Stop() { gpio_.Shutdown(); }

    nfgpio::CNfCommonGPIO& GetGpio() { return gpio_; }

private:
    void AddActions(nfgpio::CNfCommonGPIO& gpio, CNfBuilder& tree, nfgpio::CNfGpiActionList& list, int position,
                    bool isDaypart) override;
    void AdjustGpoSetup(nfgpio::CNfGpoManagerSetup& setup) override { setup.prefixInstance = false; }

    CCorvexSonaplex& sonaplex_;
    std::vector<CNfBuilderContext> presetCores_;
    nfgpio::CNfCommonGPIO gpio_;
};
