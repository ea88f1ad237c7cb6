#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfaudioout/monitor/AudioTransfer.h"
#include "nfcommonlib/text/StringAbbr.h"

class CNfBuilder;

// Lets the operator choose what a composite output carries: the engine's own composite, or that of another audio set,
// such as a composite input.
class CNfPbMpxOut : private CNfAudioClient, private CNfParameterCallback {
public:
    struct Setup {
        int rate = 192000;  // Hz
        int fifoMs = 100;
        CNfBuilder* tree = nullptr;
        std::string key;
        CStringAbbr titles;
        int maxBlock = 8192;        // samples
        bool usesResampler = true;  // sources on other threads have clocks of their own
    };

    ~CNfPbMpxOut() override { Shutdown(); }

    // While the tree is built. The first source is the default; the selector is shown from the second on.
    void Init(const Setup& setup);
    void AddSource(CNfAudioSet& set);
    void AddOwnSource(CNfAudioSet& set);  // stands for what the buffer holds already

    void GetBlock(int32_t* buffer, int samples);      // the device's thread, when the sets have had their blocks
    std::string GetOtherSource() const;               // its title; empty while the own source is chosen
    int32_t TakePeak() { return peak_.exchange(0); }  // of such a source, since the last call
    void Shutdown();

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbMpxOut - nfprocbase\\NfPbMpxOut"; }
    void OnSelect();
    void OnAudioChannel(const int32_t* buffer, int samples) override { transfer_.Put(&buffer, samples); }

    CNfBuilder* tree_ = nullptr;
    CNfParameter* selector_ = nullptr;  // of the tree; its values are numbers of sets
    int ownSource_ = -1;
    std::atomic<bool> isOwnChosen_{false}, isInitialised_{false};
    std::atomic<int32_t> peak_{0};
    CAudioTransfer transfer_;
};
