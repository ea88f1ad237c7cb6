#pragma once

#include <functional>
#include <string>

class CNfBuilder;
class CVirtualPreset_SectionContainer;

namespace bassstreaming {

enum StreamMode : int { kModeOff, kModeOn, kModeStandby, kModeOverride, kModeStandbyOrPrimary };

// What a product makes of a stream input. Each "has" adds the parameters of a feature.
struct StreamInputConfig {
    CNfBuilder* builder = nullptr;
    int sampleRate = 44100;
    int maxBlockFrames = 2048;  // of the engine
    int maxBufferMs = 30000;
    std::string keySuffix = "";
    std::string name = "";  // in the log
    bool hasGain = false;
    bool hasStandby = false;
    bool hasSilence = false;  // a status line tells whether there is audio
    bool hasGiveUp = false;

    // --- Idle: no program sets these, so their defaults hold ---
    int defaultBufferMs = 5000;
    int readBlockFrames = 4096;
    bool keepBlock = false;  // with hasSilence: a stream that is silent for too long leaves the air
    int silenceDefaultMs = 0;
    bool HasSilenceSense() const { return keepBlock && hasSilence; }

    CVirtualPreset_SectionContainer* presetContainer = nullptr;  // station buttons
    int presetCount = 0;
    int presetsPerGroup = 7;    // 0: all in one
    bool marksBuilder = false;  // raises the builder's streamInputFlag although there are presets

    bool hasStatus = false;                 // the status as values, for alarms
    std::string title = "Stream Receiver";  // of those; variants with "|" between them
    bool hasStandbyOrPrimary = false, hasOverride = false;
    bool hasBind = false;
    bool hasOldBufferSlider = false;  // takes over what earlier versions have saved
    bool hasTasks = false;
    bool hasStrategy = false;
    bool debug = false;
    std::function<void(const std::string& name)> runTask = nullptr;  // called on a timer thread
};

}  // namespace bassstreaming
