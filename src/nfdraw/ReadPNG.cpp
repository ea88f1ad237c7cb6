#include "nfdraw/ReadPNG.h"

#include <algorithm>
#include <csetjmp>
#include <utility>

#include <png.h>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfdraw {
namespace {

// One run of libpng. It reports errors by a long jump, so all that needs destroying is a member.
class CDecoder {
public:
    explicit CDecoder(std::span<const uint8_t> png) : unread_(png) {}
    ~CDecoder() { png_destroy_read_struct(&png_, &info_, nullptr); }
    CDecoder(const CDecoder&) = delete;
    CDecoder& operator=(const CDecoder&) = delete;

    bool Decode(CBitmapDC& picture) {
        if (!info_) return false;
        if (setjmp(png_jmpbuf(png_))) return false;
        png_set_read_fn(png_, this, Read);
        png_set_user_limits(png_, CReadPNG::kMaxSidePixels, CReadPNG::kMaxSidePixels);
        png_read_info(png_, info_);
        AskForBgra();
        const int passes = png_set_interlace_handling(png_);
        png_read_update_info(png_, info_);
        picture.Create(static_cast<int>(png_get_image_width(png_, info_)),
                       static_cast<int>(png_get_image_height(png_, info_)));
        for (int pass = 0; pass < passes; ++pass)
            for (int y = 0; y < picture.GetHeight(); ++y)
                png_read_row(png_, reinterpret_cast<png_bytep>(picture.Row(y)), nullptr);
        return true;
    }

private:
    void AskForBgra() {
        png_set_expand(png_);  // palette, depths below 8 bits, transparency chunk
        png_set_strip_16(png_);
        png_set_gray_to_rgb(png_);
        png_set_filler(png_, 0xFF, PNG_FILLER_AFTER);
        png_set_bgr(png_);
    }

    static void Read(png_structp png, png_bytep out, size_t count) {
        std::span<const uint8_t>& unread = static_cast<CDecoder*>(png_get_io_ptr(png))->unread_;
        if (count > unread.size()) png_error(png, "the data ends early");
        std::copy_n(unread.begin(), count, out);
        unread = unread.subspan(count);
    }

    static unsigned NumberOf(png_structp png) { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(png)); }

    static void OnError(png_structp png, png_const_charp message) {
        DebugPrintf("PNG ERROR (lib %x): %s\n", NumberOf(png), message);
        png_longjmp(png, 1);
    }

    static void OnWarning(png_structp png, png_const_charp message) {
        DebugPrintf("PNG WARNING (lib %x): %s\n", NumberOf(png), message);
    }

    std::span<const uint8_t> unread_;
    png_structp png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, OnError, OnWarning);
    png_infop info_ = png_create_info_struct(png_);
};

}  // namespace

bool CReadPNG::LoadFromMemory(std::span<const uint8_t> png) {
    CBitmapDC picture;
    if (!CDecoder(png).Decode(picture)) return false;
    bitmap_ = std::move(picture);
    return true;
}

bool CReadPNG::LoadFromMemory(std::string_view png) {
    return LoadFromMemory(std::span(reinterpret_cast<const uint8_t*>(png.data()), png.size()));
}

}  // namespace nfdraw
