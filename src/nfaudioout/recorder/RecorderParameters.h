#pragma once

#include "nfaudioout/recorder/NfAudioRecSettings.h"

class CNfParameter;
class CNfParameterCallback;

// The numbers are stored.
enum class RecordingFormat { FlacLossless, FlacReduced, Mp3High, Wave32, Wave24, Wave16, Mp3Medium, Mp3Low };

// The controls of one recorder; the tree owns them. What starts a recording, and says of what and where, is closed to
// every access level but the administrator's, and to web pages.
struct RecorderParameters {
    static RecorderParameters Declare(const CNfAudioRecInstanceSettings& settings, CNfParameterCallback* owner);

    CNfParameter *record = nullptr, *name = nullptr, *split = nullptr, *status = nullptr;
    CNfParameter *gain = nullptr, *voxDelay = nullptr, *format = nullptr;
    // Only where the settings ask for them.
    CNfParameter *startAll = nullptr, *folder = nullptr, *browse = nullptr, *source = nullptr;
};
