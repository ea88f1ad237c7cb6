#include "nfcommonlib/net/packages/TransportErrors.h"

#include <cstdarg>

#include "platform/text/Console.h"
#include "platform/text/Format.h"

namespace SimpleComm {

void PrintTransportError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    platform::WriteConsole(platform::FormatTextV(format, arguments));
    va_end(arguments);
}

}  // namespace SimpleComm
