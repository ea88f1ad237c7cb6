#pragma once

#include <vector>

class CNfBuilder;
class CNfParameterCallback;
class CNfPbAudioList;
class CVirtualPreset_file;

// The owner of the sound devices, whose settings stand in the configuration tree.
class CNfPbConfigCallback {
public:
    virtual ~CNfPbConfigCallback() = default;
    virtual void CreateAudioLists(CVirtualPreset_file& /*options*/) {}  // one for each instance
    virtual void DestroyAudioLists() {}
    virtual std::vector<CNfPbAudioList*> GetAudioLists() { return {}; }
    virtual void DeclareMasterDeviceSelectors(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {}
};
