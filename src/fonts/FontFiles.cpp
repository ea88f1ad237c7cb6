#include "fonts/FontFiles.h"

#include <strings.h>

namespace platform {
namespace {

constexpr const char* kAnyFace = nullptr;
constexpr int kSmallFontsHeight = 11;  // the one size of that bitmap font

struct FaceRow {
    const char* faceName;
    const char* regular;  // below /usr/share
    const char* bold;
    bool boldIsThin = false;
};

constexpr FaceRow kFaces[] = {
    {"Arial", "fonts/truetype/liberation/LiberationSans-Regular.ttf",
     "fonts/truetype/liberation/LiberationSans-Bold.ttf"},
    {"Arial Narrow", "fonts/truetype/liberation/LiberationSansNarrow-Regular.ttf",
     "fonts/truetype/liberation/LiberationSansNarrow-Bold.ttf"},
    {"Courier New", "fonts/truetype/liberation/LiberationMono-Regular.ttf",
     "fonts/truetype/liberation/LiberationMono-Bold.ttf"},
    {"Verdana", "fonts/truetype/dejavu/DejaVuSans.ttf", "fonts/truetype/dejavu/DejaVuSans-Bold.ttf"},
    {"Palatino Linotype", "fonts/opentype/urw-base35/P052-Roman.otf", "fonts/opentype/urw-base35/P052-Bold.otf"},
    {"Palatino Linotype", "fonts/truetype/liberation/LiberationSerif-Regular.ttf",
     "fonts/truetype/liberation/LiberationSerif-Bold.ttf"},
    // Tahoma, and then the faces that come closest to it.
    {kAnyFace, "wine/fonts/tahoma.ttf", "wine/fonts/tahomabd.ttf", true},
    {kAnyFace, "fonts/truetype/dejavu/DejaVuSansCondensed.ttf", "fonts/truetype/dejavu/DejaVuSansCondensed-Bold.ttf"},
    {kAnyFace, "fonts/truetype/liberation/LiberationSans-Regular.ttf",
     "fonts/truetype/liberation/LiberationSans-Bold.ttf"},
    {kAnyFace, "fonts/truetype/dejavu/DejaVuSans.ttf", "fonts/truetype/dejavu/DejaVuSans-Bold.ttf"},
};

}  // namespace

std::vector<FontFile> FontFilesFor(const FontRequest& request) {
    const std::string folder = "/usr/share/";
    const auto isAsked = [&](const char* name) { return strcasecmp(name, request.faceName.c_str()) == 0; };
    std::vector<FontFile> files;
    if (isAsked("Small Fonts") && request.cellHeight == kSmallFontsHeight)
        files.push_back({folder + "wine/fonts/small_fonts.ttf"});
    for (const FaceRow& face : kFaces)
        if (face.faceName == kAnyFace || isAsked(face.faceName))
            files.push_back({folder + (request.bold ? face.bold : face.regular), request.bold && face.boldIsThin});
    return files;
}

}  // namespace platform
