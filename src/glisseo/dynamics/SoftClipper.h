#pragma once

#include <cstdint>

// Clipper without memory: straight up to half the level, a hyperbola towards 1.47 times the level above.
class CSoftClipper {
public:
    CSoftClipper() { SetLevel(32000); }
    virtual ~CSoftClipper() = default;

    void SetLevel(int32_t level);
    void Process(int32_t* samples, int count) const;

private:
    int32_t knee_;
    int32_t ceiling_;
    int32_t offset_;
    int64_t factor_;
};
