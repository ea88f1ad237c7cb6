#pragma once

#include "newframeworklib/params/NfParameter.h"

// A parameter with its own titles and short id whose value follows another one, in both directions. Unlike a link it is
// a parameter of its own to everyone else.
class CNfProxyParameter : public CNfParameter {
public:
    CNfProxyParameter(CNfParameterCallback* owner, CNfParameter* source, uint32_t mask = 0);  // mask: more flags
    ~CNfProxyParameter() override;

    CNfParameter* GetSource() const { return source_; }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProxyParameter"; }

private:
    void CopyShape();

    CNfParameter* const source_;
};

// Closes a proxy or link to everybody to whom the parameter behind it is closed. After the masks were set for good.
void NfNarrowToSource(CNfParameter& parameter);
