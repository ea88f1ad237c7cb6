#pragma once

#include <functional>
#include <string>
#include <vector>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/texts/NfTitle.h"

class CNfAudioList;
class CNfAudioRecInstance;
class CNfBuilder;
class CNfRemovableMedia;
class CVirtualPreset_SectionContainer;
struct CNfAudioRecStartParams;

// What the recorders of one owner have in common. All that it points at outlives them.
struct CNfAudioRecSharedSettings {
    CNfBuilder* builder = nullptr;
    CNfAudioList* audioList = nullptr;  // the sets that can be recorded; absent: the builder's own
    bool severalSets = true;            // a source is named with its group
    bool folderChoice = false;          // each recorder has a folder of its own, which the operator may change
    bool extraMp3 = false;              // offers lower bit rates too
    int defaultSplit = 3600;            // see CSplitSchedule
    std::string folder;
    int bufferMs = 20000;
    CNfTitle titles = MakeTitle("File Recorder %i|File Rec %i|Rec %i");  // of a recorder's group; counted from 1
    CNfRemovableMedia* watcher = nullptr;  // of the folder's disk, where the owner has one
    // Lets the operator choose another value for this parameter. Called on the thread that ran the command.
    std::function<void(CNfParameter& folder)> browseForFolder;
};

struct CNfAudioRecSettings : CNfAudioRecSharedSettings {
    CVirtualPreset_SectionContainer* settings = nullptr;
    int instanceCount = 3;
    std::vector<std::string> defaultSources;  // keys of sets, for the first recorders
    bool noPlaceholder = false;               // and no common watcher of its own
};

class CNfAudioRecInstance_Callback {
public:
    virtual ~CNfAudioRecInstance_Callback() = default;
    virtual void OnRecordSwitched(CNfAudioRecInstance& instance, int index, bool on) = 0;
    // Without an audio list: asked again and again on the recorder's thread, until it names a source or a rate.
    virtual void RequestSource(CNfAudioRecInstance&, CNfAudioRecStartParams&) {}
};

struct CNfAudioRecInstanceSettings : CNfAudioRecSharedSettings {
    CNfAudioRecInstance_Callback* owner = nullptr;
    int index = 0;
    std::string keyPrefix;  // stands between a parameter's key and the index
    std::string defaultSource;
    CNfParameterAutoGrayList recordGrayConditions;
    bool hasStartAll = false;
    int minimumFreeKiB = 102400;
    float gainDb = 0;
};
