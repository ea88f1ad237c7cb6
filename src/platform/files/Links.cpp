#include "platform/files/Links.h"

#include <filesystem>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {

std::string FollowLinks(std::string_view path) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(NativePath(path), error);
    return error ? std::string(path) : TextFromName(real.native());
}

}  // namespace platform
