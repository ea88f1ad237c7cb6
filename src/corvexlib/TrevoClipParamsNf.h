#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CTrevoClipParamsNf;
struct GeneratorClipSettings;

// What the operator sets of the stereo generator's final clipper. The engine starts with these defaults; those of
// GeneratorClipSettings differ, and count only where the clipper runs without parameters, as in its tests.
struct TrevoClipValues {
    bool sparklingHighs = true;
    bool phatMids = false;
    bool prioritizeMids = false;
    int32_t highFrequencyEdge = 0;
    bool bassProtectionOn = true;
    int32_t bassShapeStrength = 50;    // percent
    int32_t bassShapeFrequency = 110;  // 160 Hz; in codes of a value curve, as the next one
    int32_t punchDuration = 78;        // 37 ms
    float protectionThreshold = -2;    // dB, as the next two
    float clipThreshold = -1;
    float punchThreshold = 0;
};

class CTrevoClipParamsNf_Callback {
public:
    virtual ~CTrevoClipParamsNf_Callback() = default;

    // To declare further parameters among those of the set: before its first, and at the head of the bass.
    virtual void OnBeforeHighs(CTrevoClipParamsNf* /*set*/) {}
    virtual void OnLows(CTrevoClipParamsNf* /*set*/) {}

    virtual void OnValuesChanged(CTrevoClipParamsNf* set) = 0;
};

// One set of parameters of the final clipper. The engine has two, for the two ways in which the programme gets there.
class CTrevoClipParamsNf : private CNfParameterCallback, private CNfCoreDescriptorCallback {
public:
    struct Context {
        CTrevoClipParamsNf_Callback* callback = nullptr;
        CNfBuilder* builder = nullptr;
        bool readsOldPresets = false;    // declares hidden parameters for old keys, and converts their values
        bool hidesBassAtLevel0 = false;  // of the preset adjustment levels
        bool hasStatusLabels = false;    // which tell when the set is not in effect
        CNfParameterAutoGrayList grayList;
    };

    void Declare(const Context& context);

    TrevoClipValues GetValues() const { return values_.GetCopy(); }
    static void ApplyTo(const TrevoClipValues& values, GeneratorClipSettings& clip);

    // The status labels, looked after every 250 ms. They blink when an operator changes what has no effect.
    void SetSuppressBlink(bool on) { suppressBlink_ = on; }
    void UpdateBlink(platform::TickMs now);
    void SetStatus(bool notInEffect);

private:
    // Levels as factors, times in seconds.
    struct OldValues {
        int32_t version = 1;
        float shapeFrequency = 160, shapeStrength = 0.5F;
        float bassClipAt = 0.79F, neverRaiseAbove = 0.89F;  // as the defaults of today's settings, -2.0 and -1.0 dB
        float bassDelay = 0.037F, bassDelayMaxLevel = 1;
    };
    static constexpr int kPresentVersion = 2;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CTrevoClipParamsNf"; }
    void OnCoreDescriptorEvent(CNfParameterCallback* source, CNfCoreDescriptor* descriptor, int kind) override;
    void ConvertOldPreset();
    void DeclareStatusLabel(int number);

    Context context_;
    int instance_ = -1, core_ = -1;
    CNfBoundRecord<TrevoClipValues> values_{
        "CTrevoClipParamsNf", [this](const TrevoClipValues&) { context_.callback->OnValuesChanged(this); },
        NfApply::Together};
    OldValues old_;

    CNfParameter* statusLabels_[2] = {};
    std::optional<bool> shownStatus_;
    std::atomic<bool> suppressBlink_{false};
    std::atomic<platform::TickMs> blinkStart_{0};  // 0: not blinking
};
