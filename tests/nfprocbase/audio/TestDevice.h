#pragma once

#include <stdexcept>

#include "newframeworklib/texts/NfTitle.h"
#include "nfprocbase/audio/NfPbAudio.h"

// A device without a driver, which is what the test says.
class CTestDevice : public CNfPbAudio, private CNfPbAudioCallback {
public:
    explicit CTestDevice(const char* key = "test")
        : CNfPbAudio(static_cast<CNfPbAudioCallback&>(*this), {.title = MakeTitle("Test"), .keyPrefix = key}) {}

    bool Restart() override {
        ++restarts;
        restartRequested_ = false;
        if (isBroken) throw std::runtime_error("broken");
        return false;
    }
    bool IsEnabled() const override { return isEnabled; }
    bool IsRunning() const override { return isRunning && !IsRestartRequested(); }
    int GetSampleRate() const override { return 48000; }
    int GetBufferSize() const override { return 64; }
    int GetRateShift() const override { return 0; }
    int GetInputCount() const override { return inputs; }
    int GetOutputCount() const override { return outputs; }
    CNfParameterMultistringItem GetInputItem(int) const override { return {}; }
    CNfParameterMultistringItem GetCurrentDeviceItem() const override { return {}; }
    CNfParameter* GetDeviceParameter() const override { return deviceParameter; }
    void DeclareRuntimeStatus(CNfBuilder&, bool) override {}
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}

    bool isEnabled = true, isRunning = true, isBroken = false;
    int restarts = 0;
    int inputs = 0, outputs = 2;
    CNfParameter* deviceParameter = nullptr;

private:
    void BuildParameters() override {}
    bool OnStartAudio(CStringAbbr&) override {
        if (isBroken) throw std::runtime_error("broken");
        return true;
    }
    void OnStopAudio() override {}
    int GetDeviceRate() const override { return 48000; }
};
