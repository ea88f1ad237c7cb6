#pragma once

#include <cstdint>
#include <vector>

namespace nfdraw {
class CBitmapDC;
}

enum NfBitmapId : int {
    kNfBitmapProductPicture = 16385,  // window icon, favicon, LCD logo
    kNfBitmapProductLogo = 16386,
    kNfBitmapTitleLogo1 = 16387,
    kNfBitmapTitleLogo2 = 16388,
    kNfBitmapDeviceIcon = 16389,  // handed out by the routing-protocol server
};

// A picture that the engine gives its clients. It travels and is kept as PNG bytes, which nobody has checked.
class CNfBitmap {
public:
    static constexpr int kMaxBytes = 8 << 20;

    // Decodes it, at every call: straight alpha; empty when it is damaged or too large.
    nfdraw::CBitmapDC GetBitmap() const;

    int32_t id = 0;
    std::vector<uint8_t> png;
};
