#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfgpio/outputs/NfGpoDest.h"

namespace nfgpio {

class CGpioWorker;
class CNfGpiManager;
class CNfGpoManager;

class CNfGpoManagerCallback {
public:
    virtual void OnGpoOutputsChanged(CNfGpoManager& manager) = 0;  // from Finalize, and then on the worker

protected:
    ~CNfGpoManagerCallback() = default;
};

struct CNfGpoManagerSetup {
    CNfBuilder* builder = nullptr;
    CGpioWorker* worker = nullptr;
    std::vector<std::unique_ptr<CNfGpoDest>> outputs;
    bool prefixInstance = true;  // alarms are listed with the title of their instance
    CNfGpoManagerCallback* callback = nullptr;
    const CNfGpiManager* gpiManager = nullptr;  // output i can echo its input i; may be absent
};

// All outputs. They look at their sources in the worker's next pass, so whoever raises an alarm waits for no contact.
class CNfGpoManager : private CNfParameterCallback {
public:
    void Init(CNfGpoManagerSetup setup);  // declares the pages
    void Finalize();                      // the tree is final, and so are its alarms

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfGpoManager"; }
    void CollectSources();
    CNfParameterMultistringItem DescribeSource(const CNfParameter& alarm) const;
    void OnTimer();

    CNfGpoManagerSetup setup_;
    std::vector<CNfGpoSrc> sources_;
};

}  // namespace nfgpio
