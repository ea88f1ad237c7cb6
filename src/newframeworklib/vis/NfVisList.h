#pragma once

#include <string>
#include <vector>

#include "newframeworklib/vis/NfVis.h"

class CNfVisList;
class CSerialize;

// What a display shows before an operator has chosen anything.
struct CNfVisList_DefaultConfig {
    [[nodiscard]] bool Read(const void* bytes, int size);  // vis must be in the list already
    void Write(CSerialize& out) const;

    CNfVisList* list = nullptr;
    CNfVis* vis = nullptr;
    int16_t display = 0;  // from 0
    int16_t memory = 0;   // view memory
    std::vector<std::pair<std::string, std::string>> settings;
};

// Vis objects under one title; list n belongs to audio list n. It refers to them only. Complete when the tree is
// finalised; then any thread may read it. A copy is a list of its own.
class CNfVisList {
public:
    CNfVisList() = default;
    CNfVisList(const CNfVisList& other);
    CNfVisList& operator=(const CNfVisList& other);

    void AddVis(CNfVis* vis);
    int GetCount() const { return static_cast<int>(items_.size()); }
    CNfVis* GetVis(int i) const;                 // null out of range
    CNfVis* FindByName(const char* name) const;  // by identifier, without regard to case

    void AddDefaultConfig(const CNfVisList_DefaultConfig& config);
    const std::vector<CNfVisList_DefaultConfig>& GetDefaultConfigs() const { return defaultConfigs_; }
    [[nodiscard]] bool ReadDefaultConfigs(const void* bytes, int size);
    void WriteDefaultConfigs(CSerialize& out) const;

    CStringAbbr GetTitle() const;
    void SetTitle(const CStringAbbr& title);

    int number = -1;
    int instance = -1, core = -1;  // those of its first object

private:
    CStringAbbr title_;
    std::vector<CNfVis*> items_;
    std::vector<CNfVisList_DefaultConfig> defaultConfigs_;
};
