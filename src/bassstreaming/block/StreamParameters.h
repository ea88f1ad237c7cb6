#pragma once

#include <memory>
#include <string>
#include <vector>

#include "bassstreaming/block/StreamInputConfig.h"

class CNfParameter;
class CNfParameterCallback;

namespace bassstreaming {

// The parameters of a stream input. The tree owns them; those of features that it lacks are null.
struct StreamParameters {
    void Declare(const StreamInputConfig& config, CNfParameterCallback* owner);
    bool IsStandbyMode() const;

    CNfParameter *mode = nullptr, *buffer = nullptr, *urls = nullptr, *gain = nullptr;
    CNfParameter *persistence = nullptr, *giveUp = nullptr;
    std::vector<CNfParameter*> statusLines;

    // --- Idle: no program switches these on ---
    CNfParameter *oldBuffer = nullptr, *strategy = nullptr, *bind = nullptr, *playTask = nullptr, *stopTask = nullptr;
    CNfParameter *silenceSense = nullptr, *silenceThreshold = nullptr;
    CNfParameter *statusCode = nullptr, *silenceAlarm = nullptr;
    CNfParameter *receivingUrl = nullptr, *streamTitle = nullptr, *metadata = nullptr;
    CNfParameter *presetName = nullptr, *presetAssign = nullptr;
    std::vector<CNfParameter*> debugLines, presets;
};

enum StreamStatusCode : int { kCodeIdle, kCodePlaying, kCodeConnecting, kCodeBuffering, kCodeSlow, kCodeProblem };

// 0 and "" of a parameter that is absent.
int ValueOf(const CNfParameter* parameter);
std::string TextOf(const CNfParameter* parameter);

// A text from outside as part of a title, where "%" would be the place for a value.
std::string EscapeForTitle(std::string text);

}  // namespace bassstreaming
