#include "platform/files/FactFile.h"

#include "platform/files/File.h"

namespace platform {

std::string ReadFact(std::string_view path) {
    const std::string text = ReadWholeFile(path).value_or("");
    return text.substr(0, text.find('\n'));
}

}  // namespace platform
