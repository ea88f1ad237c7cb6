#pragma once

#include <memory>
#include <vector>

#include "nfaudioout/recorder/NfAudioRecSettings.h"

class CVirtualPreset_section;

// Records audio sets to files: a few recorders, each with a group of parameters, that can be started together.
//
//     recorders.Init({...});          // while the tree is built
//     builder.Finalize();             // they run
//     recorders.PrepareShutdown();
//     recorders.Shutdown();           // before the sets and the tree go
class CNfAudioRec final : private CNfAudioRecInstance_Callback {
public:
    CNfAudioRec();
    ~CNfAudioRec() override;

    void Init(const CNfAudioRecSettings& settings);
    void KeepForNextTime();  // recorders with the same settings begin anew what is being recorded now
    void PrepareShutdown();  // waits for nothing
    void Shutdown();         // the recorders stay as the owners of their parameters, and do nothing more

private:
    void OnRecordSwitched(CNfAudioRecInstance& instance, int index, bool on) override;

    CVirtualPreset_section* FindSettings(int index) const;  // of a recorder; null without settings

    CVirtualPreset_SectionContainer* settings_ = nullptr;
    std::unique_ptr<CNfRemovableMedia> ownWatcher_;
    std::vector<std::unique_ptr<CNfAudioRecInstance>> instances_;
};
