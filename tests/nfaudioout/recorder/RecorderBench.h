#pragma once

#include <string>
#include <vector>

#include "../monitor/MonitorBench.h"
#include "nfaudioout/files/readers/SoundFileReader.h"
#include "support/Signals.h"
#include "support/TempFolder.h"

using Samples = std::vector<int32_t>;

class CRecorderBench : public CTempFolderTest, protected CMonitorTree {
protected:
    static constexpr int kRate = 48000;

    // 24-bit values whose low byte is 0, so that every lossless format holds them.
    static Samples Tone(int frames, double amplitude = 0.5) {
        Samples samples = signals::ToInt(signals::Sine(frames, 997, kRate, amplitude * 32767));
        for (int32_t& sample : samples) sample *= 256;
        return samples;
    }
    static void Play(CNfAudioSet& set, std::span<const int32_t> samples) {
        const std::vector<const int32_t*> channels(set.GetChannelCount(), samples.data());
        set.ApplyDelay(channels.data(), static_cast<int>(samples.size()));
    }
    // The last channel of the files, one after the other, as 24-bit values.
    static Samples Read(const std::vector<std::string>& paths) {
        Samples all;
        for (const std::string& path : paths) {
            const auto reader = OpenSoundFile(path);
            EXPECT_TRUE(reader) << path;
            if (!reader) continue;
            Samples frame(reader->GetChannelCount());
            while (reader->Read(frame.data(), 1) == 1) all.push_back(frame.back() >> 8);
        }
        return all;
    }
};
