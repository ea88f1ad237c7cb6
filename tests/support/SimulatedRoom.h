#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "platform/sound/SimulatedSound.h"

// Stands at the far side of "Simulated Audio" while it lives: it gives input n the constant (n + 1) << 24, and knows
// the last frame that was played, at a full scale of 16 bits.
class CSimulatedRoom : private platform::ISimulatedSoundSetup {
public:
    CSimulatedRoom() { platform::SetSimulatedSoundSetup(this); }
    ~CSimulatedRoom() override { platform::SetSimulatedSoundSetup(before_); }

    std::vector<int> GetLastFrame() {
        const std::lock_guard guard(lock_);
        return lastFrame_;
    }

    std::atomic<bool> isPluggedIn{true};  // else no stream starts
    std::atomic<int> starts{0}, runningStreams{0};
    std::atomic<int> rateHz{0}, bufferFrames{0};  // of the last start

private:
    static constexpr int kChannels = 8;

    struct Signals : platform::ISimulatedSoundSignals {
        explicit Signals(CSimulatedRoom& owner) : room(owner) { ++room.runningStreams; }
        ~Signals() override { --room.runningStreams; }

        void ReadInputs(int32_t* const* inputs, int frames) override {
            for (int c = 0; c < kChannels; ++c) std::fill_n(inputs[c], frames, (c + 1) << 24);
        }
        void WriteOutputs(const int32_t* const* outputs, int frames) override {
            const std::lock_guard guard(room.lock_);
            for (size_t c = 0; c < kChannels; ++c) room.lastFrame_[c] = outputs[c][frames - 1] >> 16;
        }

        CSimulatedRoom& room;
    };

    platform::SimulatedSoundSettings ReadSettings() override {
        return {.inputCount = kChannels, .outputCount = kChannels};
    }
    std::unique_ptr<platform::ISimulatedSoundSignals> Connect(const platform::SimulatedSoundSettings& settings,
                                                              std::string& errorText) override {
        errorText = "Unplugged";
        if (!isPluggedIn) return nullptr;
        rateHz = static_cast<int>(settings.sampleRate);
        bufferFrames = settings.bufferFrames;
        ++starts;
        return std::make_unique<Signals>(*this);
    }

    platform::ISimulatedSoundSetup* const before_ = platform::GetSimulatedSoundSetup();
    std::mutex lock_;
    std::vector<int> lastFrame_ = std::vector<int>(kChannels);
};
