#pragma once

#include <cstdint>
#include <vector>

enum NfBitmapId : int {
    kNfBitmapProductPicture = 16385,  // window icon, favicon, LCD logo
    kNfBitmapProductLogo = 16386,
    kNfBitmapTitleLogo1 = 16387,
    kNfBitmapTitleLogo2 = 16388,
    kNfBitmapDeviceIcon = 16389,  // handed out by the routing-protocol server
};

// A picture that the engine gives its clients. Whoever draws it decodes it, and takes it for damaged until then.
class CNfBitmap {
public:
    static constexpr int kMaxBytes = 8 << 20;

    int32_t id = 0;
    std::vector<uint8_t> png;
};
