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
    CVirtualPreset_SectionContainer* presetContainer = nullptr;
    int presetCount = 0;
    int presetsPerGroup = 7;  // 0: all in one
    int sampleRate = 44100;
    int maxBlockFrames = 2048;  // of the engine
    int maxBufferMs = 30000, defaultBufferMs = 5000;
    int readBlockFrames = 4096;
    bool debug = false;
    std::string keySuffix = "";
    std::string name = "";                  // in the log
    std::string title = "Stream Receiver";  // variants with "|" between them
    bool keepBlock = false;                 // with hasSilence: a stream that is silent for too long leaves the air
    bool hasGain = false;
    bool hasStandby = false, hasStandbyOrPrimary = false, hasOverride = false;
    bool hasBind = false;
    bool hasSilence = false;
    int silenceDefaultMs = 0;
    bool hasOldBufferSlider = false;  // takes over what earlier versions have saved
    bool hasGiveUp = false;
    bool hasTasks = false;
    bool hasStrategy = false;
    bool hasStatus = true;
    std::function<void(const std::string& name)> runTask = nullptr;  // called on a timer thread

    bool HasSilenceSense() const { return keepBlock && hasSilence; }

    // --- Idle: no program switches these on ---
    bool marksBuilder = false;  // raises the builder's streamInputFlag although there are presets
};

}  // namespace bassstreaming
