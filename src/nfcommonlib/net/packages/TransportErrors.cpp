#include "nfcommonlib/net/packages/TransportErrors.h"

#include <cstdarg>

#include "platform/text/Console.h"
#include "platform/text/Format.h"

namespace SimpleComm {

void PrintTransportError(const char* format, ...) {
    constexpr uint32_t kMaxWaitMs = 100;
    va_list arguments;
    va_start(arguments, format);
    static_cast<void>(platform::WriteConsole(platform::FormatTextV(format, arguments), kMaxWaitMs));
    va_end(arguments);
}

}  // namespace SimpleComm
