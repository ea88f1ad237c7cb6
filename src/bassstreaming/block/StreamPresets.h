#pragma once

#include <string>

#include "bassstreaming/block/StreamParameters.h"

class CVirtualPreset_section;

namespace bassstreaming {

// --- Idle: no program switches these on ---

// Station buttons. Each is kept as one text: title="..." url="..." task="..." custom_title.
class CStreamPresets {
public:
    explicit CStreamPresets(const StreamParameters& parameters) : parameters_(parameters) {}

    void Load(const StreamInputConfig& config);
    void Store(int index, const std::string& stationName);
    std::string Recall(int index);  // returns its task

private:
    std::string GetRecord(int index) const;
    void ShowTitle(int index) const;

    const StreamParameters& parameters_;
    CVirtualPreset_section* section_ = nullptr;
};

}  // namespace bassstreaming
