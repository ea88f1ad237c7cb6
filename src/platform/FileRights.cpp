#include "platform/FileRights.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/File.h"

namespace platform {

bool MakePrivateFile(std::string_view path) {
    const int fd = open(NativePath(path).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    if (fd < 0) return false;
    close(fd);
    return true;
}

}  // namespace platform
