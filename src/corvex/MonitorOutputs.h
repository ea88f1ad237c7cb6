#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfaudioout/monitor/NfAudioOut.h"

class CNfPbSystemInfo;
struct CNfPbAudioReport;

// Headphone, speaker and aux output: each plays a stage of the engine that its listener chooses.
class CMonitorOutputs {
public:
    static constexpr size_t kCount = 3;  // numbered in that order

    CMonitorOutputs();

    // --- While the tree is built, in this order ---
    void DeclareVolumeLinks(CNfBuilder& tree);  // a column of the current page
    // Three, behind the current one.
    void DeclareCores(CNfBuilder& tree, int sampleRate, const std::string& homeFolder);
    void RefreshSources();  // when all audio sets are there
    const CNfBuilderContext& GetHeadphoneContext() const { return headphoneContext_; }
    void AddTo(CNfPbSystemInfo& systemInfo);

    void GetBlock(size_t output, int32_t* const* leftAndRight, int frames);  // the audio thread, after the audio sets

    // Every 250 ms. An output that the device does not carry rests, unless somebody else takes its blocks.
    void UpdateStatus(const CNfPbAudioReport& device, bool areAllTaken = false);
    void Stop();

private:
    std::array<CNfAudioOut, kCount> outputs_;
    std::array<std::unique_ptr<CNfParameter>, kCount> volumes_;  // until their cores take them
    CNfBuilderContext headphoneContext_;
};
