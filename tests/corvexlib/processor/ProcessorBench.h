#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "glisseo/mixing/ChannelRows.h"
#include "newframeworklib/NfLog.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "support/Signals.h"

// A tree of one core for a processor to be declared in, and an operator's hands on it.
class CProcessorTree {
public:
    static constexpr int kRate = 48000, kBlock = 240;
    static constexpr double kFullScale = 0x1p23;

    explicit CProcessorTree(CVirtualPreset_file* settings = nullptr) {
        SetNfLogSink([](LogLevel, const char* text) { ADD_FAILURE() << text; });  // nothing may be wrong with the tree
        builder.SetContext({MakeTitle("Corvex", "CVX"), MakeTitle("Processor", "proc"), {}, 0, 0});
        builder.primaryFile = settings;
        builder.usesVisualisation = false;
    }
    ~CProcessorTree() { SetNfLogSink(nullptr); }

    CNfCoreDescriptor& GetCore() { return *builder.FindCoreDescriptor(0, 0); }
    CNfParameter* Find(const std::string& key) { return builder.FindParameter(0, 0, key.c_str()); }
    CNfParameter& Get(const std::string& key) {
        if (!Find(key)) throw std::runtime_error("no parameter " + key);
        return *Find(key);
    }
    int operator[](const std::string& key) { return Get(key).GetValue(); }
    void Set(const std::string& key, int raw) {
        Get(key).SetValue(nullptr, raw, NF_CLIENT);
        builder.ForceParameterUpdate();
    }

    // Runs a tone through process(rows, frames), and gives the RMS level of the last block in dBFS. Multiples of
    // 200 Hz go on without a step from call to call.
    template <class Process>
    double PlayTone(double seconds, double hz, double dbfs, const Process& process) {
        const std::vector<int32_t> tone =
            signals::ToInt(signals::Sine(kBlock, hz, kRate, kFullScale * std::pow(10, dbfs / 20)));
        for (int done = 0; done < seconds * kRate; done += kBlock) {
            for (const int c : {0, 1}) std::ranges::copy(tone, rows_[c]);
            process(rows_.Get(), kBlock);
        }
        return signals::Db(signals::Rms(std::span<const int32_t>(rows_[0], kBlock)) / kFullScale);
    }

    CNfBuilder builder;

private:
    CChannelRows rows_{2, kBlock};
};

// Keeps the last block of the first channel of the audio set with this title.
class CAudioSetListener : private CNfAudioClient {
public:
    CAudioSetListener(CNfBuilder& tree, const std::string& title) {
        const CNfAudioList& list = *tree.GetCurrentAudioList();
        for (int i = 0; i < list.GetCount(); ++i)
            if (list.GetAudioSet(i)->GetTitle().first.Get(0) == title) ConnectToAudioSet(list.GetAudioSet(i));
    }
    ~CAudioSetListener() override { Disconnect(); }

    double GetDbfs() const { return signals::Db(signals::Rms(std::span(block_)) / CProcessorTree::kFullScale); }

private:
    void OnAudio(const int32_t* const* buffers, int, int frames) override {
        block_.assign(buffers[0], buffers[0] + frames);
    }

    std::vector<int32_t> block_;
};
