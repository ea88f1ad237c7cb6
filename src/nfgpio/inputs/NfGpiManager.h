#pragma once

#include <map>
#include <memory>
#include <vector>

#include "nfgpio/inputs/NfGpiItem.h"

namespace nfgpio {

struct CNfGpiManagerSetup {
    CNfBuilder* builder = nullptr;
    CGpioWorker* worker = nullptr;
    std::vector<std::unique_ptr<CNfGpiItem>> items;
    int groupSize = 1;
    bool separateMain = false;  // one page with a section for each group, in place of a page for each
};

// All inputs, and the switch that lets them act. What an enabled input drives is grey for the operator.
class CNfGpiManager : private CNfParameterCallback {
public:
    void Init(CNfGpiManagerSetup setup);  // declares the pages
    void Finalize();                      // the tree is final
    void Stop();                          // the worker has stopped

    CNfGpiItem* GetItem(int index) const;  // null outside the list
    void SetInput(int index, bool level);  // on the worker

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfGpiManager"; }
    void DeclareItems(const CNfGpiManagerSetup& setup);
    CStringAbbr GetGroupTitle(size_t first, size_t count) const;
    void DeclareGraySources(CNfBuilder& builder);
    void OnEnableChanged(bool isEnabled);
    void OnTimer();
    void UpdateGraySources();

    CGpioWorker* worker_ = nullptr;
    std::vector<std::unique_ptr<CNfGpiItem>> items_;
    CNfParameter* enable_ = nullptr;
    std::map<const CNfParameter*, CNfParameter*> graySources_;  // hidden switches, by the parameter that they grey
    bool isEnabled_ = false;
};

}  // namespace nfgpio
