#pragma once

#include <complex>
#include <memory>
#include <span>

// Transforms of real signals in single precision, the only ones of the system. A plan is made when the object is
// built (slow, takes a lock, never on an audio thread); afterwards any number of threads may transform with one object
// at once, without locks or allocation (lengths above 65536 do allocate). Working memory of up to 8 bytes a sample lies
// on the caller's stack.
//
// Forward is unscaled, Inverse divides by the length. A spectrum has length / 2 + 1 bins. Input and output may be the
// same memory (a spectrum then takes length + 2 floats); otherwise the input stays untouched.
namespace platform {

class CRealFft {
public:
    explicit CRealFft(int length);  // even and at least 2; powers of two are fastest
    ~CRealFft();
    CRealFft(CRealFft&&) noexcept;
    CRealFft& operator=(CRealFft&&) noexcept;

    int GetLength() const { return length_; }
    int GetBinCount() const { return length_ / 2 + 1; }

    void Forward(const float* signal, std::complex<float>* spectrum) const;
    void Inverse(const std::complex<float>* spectrum, float* signal) const;

    // The same for spectra kept as length + 2 plain floats: real and imaginary part of each bin in turn.
    void Forward(const float* signal, float* spectrum) const;
    void Inverse(const float* spectrum, float* signal) const;

    // The same for a spectrum of only the lowest bins. Forward leaves out the others, Inverse takes them for zero.
    // Changes of the sample rate need no more; by four or more they get cheaper.
    void ForwardLow(const float* signal, float* spectrum, int bins) const;
    void InverseLow(const float* spectrum, float* signal, int bins) const;

    // Reads plans that MeasureAndSavePlans stored, which are up to twice as fast. Call before the first plan is
    // made; false when there is no usable file.
    static bool LoadMeasuredPlans(const char* path);
    static bool MeasureAndSavePlans(const char* path, std::span<const int> lengths);

private:
    struct Plans;
    int length_;
    std::shared_ptr<const Plans> plans_;  // shared by all objects of one length
};

}  // namespace platform
