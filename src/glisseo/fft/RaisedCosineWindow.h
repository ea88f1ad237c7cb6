#pragma once

#include <vector>

// Window of powers of a raised cosine, with its reciprocal for taking it off again (0 where the window is 0).
class CRaisedCosineWindow {
public:
    void Init(int size, double amplitude, double exponent);
    const float* GetWindow() const { return window_.data(); }

    // --- Idle: no program switches these on ---
    const float* GetReciprocal() const { return reciprocal_.data(); }

private:
    std::vector<float> window_, reciprocal_;
};
