#pragma once

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Makes the title of a volume control tell what is being listened to, and whether it is muted.
class CVoDivAudio_VCTD : private CNfParameterCallback {
public:
    CVoDivAudio_VCTD(CNfParameter& shown, CNfParameter* mute);  // both outlive it; there may be no mute switch
    ~CVoDivAudio_VCTD() override;

    void Show(const CStringAbbr& source);  // empty: none

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVoDivAudio_VCTD"; }

    CNfParameter& shown_;
    CNfParameter* const mute_;
    const CStringAbbr baseTitle_;
    CSimpleMutex lock_{"CVoDivAudio_VCTD::lock"};  // also while the title is set
    CStringAbbr source_;
};
