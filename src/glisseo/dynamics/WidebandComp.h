#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/dynamics/Agc.h"
#include "glisseo/dynamics/LevelGate.h"
#include "glisseo/equaliser/ParametricEQ.h"
#include "glisseo/mixing/Delay.h"
#include "glisseo/noise/PinkNoiseGenerator.h"

// Settings of a wideband compressor, as presets hold them.
struct WidebandCompSettings {
    static constexpr int kEqSections = 3;

    int16_t sidechainDelay = 0;  // ms; negative: delays the audio
    int16_t enable = 0;          // the core reads the place in the chain from it
    int16_t bypass = 0;
    int16_t atk = 50;
    int16_t rel = 50;
    int16_t progressive = 50;  // release shape, per cent
    int16_t range = 0;         // maximum gain and reduction in steps of about 0.24 dB, as the threshold
    int16_t maxgr = 25;
    int16_t ratio = 50;  // per cent
    int16_t threshold = 50;
    int16_t gatingThreshold = -30;  // dB steps
    int16_t freezeThreshold = -40;
    std::array<int16_t, kEqSections> peqLevel{50, 50, 50};
    std::array<int16_t, kEqSections> peqFreq{20, 20, 20};
    std::array<int16_t, kEqSections> peqQ{20, 20, 20};
    std::array<int16_t, kEqSections> peqMode{4, 4, 4};
    int16_t sidechainListen = 0;  // the core puts out the side chain in place of the programme

    bool operator==(const WidebandCompSettings&) const = default;
};

// What meters show of a wideband compressor.
struct WidebandCompStatus {
    uint8_t enable;
    uint8_t bypass;
    uint16_t reductionWord;
    uint16_t maximumGainWord;
    uint8_t reductionByte;
    uint8_t maximumGainByte;
    uint8_t gateMode;
};

// Side-chain audio, or noise through the side chain's equaliser, for display and listening.
struct WidebandCompSignal {
    enum Kind { kSideChain = 1, kPreview = 2 };
    int32_t* const* channels;
    Kind kind;
    int count;
    int channelCount;
    int audioChannelCount;
};

class CWidebandComp;

class CWidebandComp_CallbackHandler {
public:
    virtual ~CWidebandComp_CallbackHandler() = default;
    virtual void OnWidebandComp(CWidebandComp& sender, const WidebandCompSignal& signal) = 0;
};

// Wideband compressor: a gain rider with an equalised and delayed side chain, whose recovery slows down and stops when
// the programme gets quiet. Only Init allocates; the rest belongs to the audio thread.
class CWidebandComp : public CCommonCoreFunctions {
public:
    static constexpr int kMaxChannels = 16;

    void Init(int channels, int maximumBlock);
    void SetListener(CWidebandComp_CallbackHandler* listener) { listener_ = listener; }
    void SetLevelScale(float scale);
    void SetSamples24(bool on);
    void ApplySettings(const WidebandCompSettings& settings);  // cheap when nothing changed
    void SetSampleRate(int rate);

    // The gate level is the block's peak, the hold length how many samples the gate stays open after it. The side
    // chain is changed.
    void Process(int32_t* const* audio, int32_t* const* sideChain, int count, int sideChainChannels, int audioChannels,
                 int32_t gateLevel, int holdLength);
    void RunPreview(int count);
    void ResetState();

    WidebandCompStatus GetStatus() const;
    const WidebandCompSettings& GetSettings() const { return settings_; }

    bool preview = false;

private:
    using EqSections = std::array<CParametricEQ, WidebandCompSettings::kEqSections + 1>;  // the last is no setting
    struct Channel {
        EqSections equaliser;
        CDelay delay;
    };

    void Design();
    void DesignEqualiser(EqSections& sections) const;

    WidebandCompSettings settings_;
    int sampleRate_ = 48000;
    bool samples24_ = false;
    float levelScale_ = 1;
    CAgc agc_;
    std::vector<Channel> channels_;
    EqSections previewEqualiser_;
    PinkNoiseGenerator noise_;
    std::vector<float> previewFloats_;
    std::vector<int32_t> previewSamples_;
    CWidebandComp_CallbackHandler* listener_ = nullptr;
    CLevelGate gate_;
};
