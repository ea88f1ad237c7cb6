#pragma once

#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

class CNfAudioList;

// One entry of a list from which a listener chooses: a sound device, or an audio list of the tree.
struct CVoDivAudioDevice {
    CStringAbbr title;
    std::string name;  // under which a device is stored and opened
    int index = 0;
    CNfAudioList* reference = nullptr;
};

struct CVoDivAudioDeviceList {
    void SelectByName(const std::string& name);    // ignores case; nothing when no entry has it
    const CVoDivAudioDevice* GetSelected() const;  // null when nothing is

    std::vector<CVoDivAudioDevice> entries;
    CStringAbbr prompt;
    int selected = -1;
};
