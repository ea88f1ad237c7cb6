#pragma once

#include <string>

#include "newframeworklib/params/NfParameterCallback.h"

class CNfObjectServer;

// Idle: no program makes these lists of a whole tree, for whoever writes manuals or checks titles. A product that wants
// them makes this the owner of commands with the keys "dbg_dump_csv" and "dbg_dump_titles". The files go to the home
// folder.
class CNfDevUtils final : public CNfParameterCallback {
public:
    explicit CNfDevUtils(CNfObjectServer& tree) : tree_(tree) {}

    bool WriteParameterTable(const std::string& fileName) const;
    bool WriteParameterTitles(const std::string& fileName = "parameters.tmp.txt") const;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfDevUtils"; }

private:
    std::string BuildGroupRow(const CNfParameter& parameter) const;

    CNfObjectServer& tree_;
};
