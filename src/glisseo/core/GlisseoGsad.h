#pragma once

#include "glisseo/core/SpeechDetector.h"
#include "glisseo/detectors/Gsad.h"
#include "glisseo/detectors/SimpleStereoDetector.h"

// Idle, like its base. Recognises a dry voice by the voice activity detector and the stereo image: real stereo is never
// speech, and in mono the verdict comes after 0.2 s and goes after 2 s, so that it lasts through a breath.
class CGlisseoGSAD : public CSpeechDetector, public CGSAD_Callback {
public:
    ~CGlisseoGSAD() override { Stop(); }

    void OnVadResult(const GsadResult& result) override;

private:
    void ConfigureDetectors() override;
    void Process(const int32_t* const* channels, int count) override;

    CGSAD voice_;
    CSimpleStereoDetector stereo_;
    int speechFrames_ = 0, otherFrames_ = 0;  // in a row
    bool verdict_ = false;
};
