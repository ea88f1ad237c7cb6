#pragma once

#include <array>
#include <memory>

#include "newframeworklib/params/NfParameter.h"

namespace aoip {

// The name of one GPO port of the routing protocol, and the address of the contacts that it follows. To the engine such
// a port is an input, so the titles say GPI.
class CSxRPNf_GPO_Params final : private CNfParameterCallback {
public:
    void Create(int index);

    // Title, name, address. They stay this object's: whoever shows them adds them to the tree as borrowed ones.
    std::array<CNfParameter*, 3> GetParameters() const { return {title_.get(), name_.get(), sourceAddress_.get()}; }
    CNfParameter& GetName() const { return *name_; }
    CNfParameter& GetSourceAddress() const { return *sourceAddress_; }

private:
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}  // the sessions poll
    const char* GetCallbackName() override { return "CSxRPNf_GPO_Params"; }

    std::unique_ptr<CNfParameter> title_, name_, sourceAddress_;
};

}  // namespace aoip
