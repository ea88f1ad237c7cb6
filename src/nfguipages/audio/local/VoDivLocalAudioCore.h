#pragma once

#include "nfguipages/audio/local/VoDivLocalAudioSettings.h"
#include "speakercomp/SpeakerCompNf.h"

namespace nfgui {

// The loudspeaker management of this computer's output, or the same processing for its microphone.
class CVoDivLocalAudioCore {
public:
    enum Index : int { kOutput = 0, kMicrophone = 1 };
    static constexpr int kRateHz = 48000;  // of the microphone; the output's follows what it plays

    // Declares its pages in the tree's current core.
    void Init(CNfBuilder& tree, CNfVisMeters& meters, const CVoDivLocalAudioSettings& settings, Index index);

    speakercomp::CSpeakerCompNf& GetProcessor() { return processor_; }
    CNfAudioSet* GetOutputSet() const { return outputSet_; }  // of the microphone; null for the output

    // The capture thread: two channels of 16-bit values, processed in place and handed to the set.
    void ProcessMic(int32_t* const* channels, int frames);

private:
    speakercomp::CSpeakerCompNf processor_;
    CNfAudioSet* outputSet_ = nullptr;
};

}  // namespace nfgui
