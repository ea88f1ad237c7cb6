#pragma once

#include <array>
#include <memory>

#include "newframeworklib/params/NfParameter.h"

class CNfBuilder;

// The lines of a sound device on the status pages: its title, then up to three texts that change.
class CNfPbAudioRuntimeStatus {
public:
    static constexpr uint32_t kAlarmColour = 0xff8080;

    explicit CNfPbAudioRuntimeStatus(CNfParameterCallback& owner) : owner_(owner) {}

    void Declare(CNfBuilder& builder, const CStringAbbr& title, const std::string& keyPrefix, int lines,
                 bool startsGroup);

    struct Stream {
        bool isStalled = false;
        double rateHz = 0;
        int blockFrames = 0, restarts = 0;
        CStringAbbr upTime;
        // Idle, as the engine's devices show no jitter.
        double jitterPercent = 0;
        int jitterWarnings = 0, jitterHighs = 0;
    };
    void ShowStream(const Stream& stream);
    void ShowStreamWithJitter(const Stream& stream);  // idle, likewise
    void ShowClosed();

    // Lines count from 0; one that was not declared is ignored.
    void Show(size_t line, const CStringAbbr& text, uint32_t colour = kNfNoColour);

private:
    void ShowLines(const Stream& stream, const CStringAbbr& first, const CStringAbbr& second, const CStringAbbr& third);

    CNfParameterCallback& owner_;
    std::unique_ptr<CNfParameter> title_;
    std::array<std::unique_ptr<CNfParameter>, 3> lines_;
};
