#include "nfguilib/graphics/Pictures.h"

#include <span>
#include <string>
#include <utility>

#include "nfdraw/ReadPNG.h"
#include "platform/files/EmbeddedFile.h"

namespace nfgui {

std::span<const platform::EmbeddedFile> EmbeddedPictures();

CBitmapDC LoadPicture(std::string_view name) {
    const std::string fileName = std::string(name) + ".png";
    nfdraw::CReadPNG reader;
    for (const platform::EmbeddedFile& file : EmbeddedPictures())
        if (file.name == fileName && reader.LoadFromMemory(file.bytes)) break;
    return std::move(reader.GetBitmap());
}

}  // namespace nfgui
