#include "nfdraw/idle/WritePNG.h"

#include <vector>

#include <png.h>

#include "nfcommonlib/idle/system/WholeFiles.h"

namespace nfdraw {

CWritePNG::Result CWritePNG::Write(const std::string& path, const CBitmapDC& bitmap) {
    std::vector<uint8_t> rgb;
    rgb.reserve(bitmap.GetBits().size() * 3);
    for (const Pixel pixel : bitmap.GetBits())
        for (const int channel : {RedOf(pixel), GreenOf(pixel), BlueOf(pixel)})
            rgb.push_back(static_cast<uint8_t>(channel));

    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = static_cast<png_uint_32>(bitmap.GetWidth()),
                    .height = static_cast<png_uint_32>(bitmap.GetHeight()),
                    .format = PNG_FORMAT_RGB};
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> png(size);
    if (bitmap.IsEmpty() || !png_image_write_to_memory(&image, png.data(), &size, 0, rgb.data(), 0, nullptr))
        return Result::EncodingFailed;
    return WriteBufferToFile(path, {png.data(), size}) ? Result::Written : Result::FileFailed;
}

}  // namespace nfdraw
