#include "drivers/DriverTools.h"

#include <cstdio>
#include <cstdlib>

#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace drivers {

std::optional<platform::CDriverStore> OpenStore() {
    const std::string root = TextOf(std::getenv("DRIVER_ROOT"));
    auto store = platform::CDriverStore::Open(root);
    if (!store) Trace("DRIVER_ROOT \"" + root + "\": " + platform::ErrorText(platform::LastError()));
    return store;
}

void Trace(const std::string& line) {
    std::fputs((platform::Utf8FromText(line) + "\n").c_str(), stderr);
}

std::string TextOf(const char* utf8) {
    return utf8 ? platform::TextFromUtf8(utf8) : "";
}

}  // namespace drivers
