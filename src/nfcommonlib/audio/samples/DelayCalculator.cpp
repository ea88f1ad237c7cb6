#include "nfcommonlib/audio/samples/DelayCalculator.h"

#include <numeric>

// After k blocks the other side has written whole base blocks only, and is short of k * size by -(k * size) modulo the
// base. The worst k leaves all but the common divisor of the two sizes.
int CDelayCalculatorGlobal::Lookup(int size, int baseSize) {
    if (size <= 0 || baseSize <= 0) return 0;
    if (baseSize < size) baseSize *= (size + baseSize - 1) / baseSize;
    return baseSize - std::gcd(size, baseSize);
}

bool CDelayCalculator::SetBlockSize(int size) {
    if (fixed ? requestedSize_ != 0 : size == requestedSize_) return false;
    requestedSize_ = size;
    if (!fixed) {
        GetDelayFor(size);
    } else if (size != currentSize_) {
        delay_ = baseSize_;
    }
    return true;
}

int CDelayCalculator::GetDelayFor(int size) {
    if (size != currentSize_) {
        currentSize_ = size;
        delay_ = fixed ? baseSize_ : CDelayCalculatorGlobal::Lookup(size, baseSize_);
    }
    return delay_;
}
