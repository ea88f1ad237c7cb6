#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "glisseo/equaliser/FftParametricEq.h"

class CFftParametricEq_AutoSize;

class CFftParametricEq_AutoSize_Callback {
public:
    virtual ~CFftParametricEq_AutoSize_Callback() = default;
    virtual void OnEqualiserChanged(CFftParametricEq_AutoSize& equaliser) = 0;  // another size, and so another delay
};

// An FFT equaliser that is only as long, and as late, as its lowest band needs: it gives the work to one of the
// size that suits. The long ones are large and mostly never used, so each is made when its turn first comes.
//
// GetCurrent is for any thread, the audio thread too; the rest belongs to the owner.
class CFftParametricEq_AutoSize : public CFftParametricEq_Base {
public:
    struct Size {
        int belowHz;  // serves when the lowest band lies below this
        int order;
    };

    // Sizes in falling order of their frequency; the first also serves when none does. Callbacks may be absent.
    void Init(const FftEqSettings& settings, std::span<const Size> sizes, CFftParametricEq_Callback* designCallback,
              CFftParametricEq_AutoSize_Callback* callback);
    void Uninit();  // while no audio runs

    void SetSampleRate(int sampleRate) { settings_.sampleRate = sampleRate; }
    void Update() override;

    CFftParametricEq* GetCurrent() const { return current_; }  // null before Init

private:
    struct Instance {
        Size size;
        std::unique_ptr<CFftParametricEq> equaliser;
    };

    int GetLowestFrequencyHz() const;
    std::unique_ptr<CFftParametricEq> Make(int order) const;

    FftEqSettings settings_;
    CFftParametricEq_Callback* designCallback_ = nullptr;
    CFftParametricEq_AutoSize_Callback* callback_ = nullptr;
    std::vector<Instance> instances_;
    std::atomic<CFftParametricEq*> current_{nullptr};
};
