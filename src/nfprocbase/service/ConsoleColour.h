#pragma once

// Colours of messages on a terminal; nothing where the output goes elsewhere.
class CConsoleColour {
public:
    virtual ~CConsoleColour() = default;

    void SetError();
    void SetWarning();
    void SetNormal();
};
