#pragma once

#include <memory>

#include "newframeworklib/params/NfParameterCallback.h"

class CNfBuilder;
struct CNfPbProcess;
namespace serialcommdev {
class CVentrixQM424Nf;
}

// The appliance's processor card in the life of the process. Where none is fitted, all operations do nothing.
class CNfPbProcessorCard : private CNfParameterCallback {
public:
    explicit CNfPbProcessorCard(const CNfPbProcess& process);
    ~CNfPbProcessorCard() override;

    // --- The thread that starts and stops the process ---
    void CreateProcessorCard(CNfBuilder& config);
    // Behind all that the product has declared. A card that does not start is logged, and done without.
    void StartProcessorCard(CNfBuilder& tree);

    // --- Any thread ---
    void Maintain();  // every 100 ms
    void Stop();
    void StopForUpdate();  // the display stays lit
    void BypassNow();      // waits for nothing

private:
    void DeclareBacklight(CNfBuilder& tree);
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbProcessorCard"; }

    const CNfPbProcess& process_;
    std::unique_ptr<serialcommdev::CVentrixQM424Nf> card_;
};
