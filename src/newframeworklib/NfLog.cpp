#include "newframeworklib/NfLog.h"

#include <atomic>
#include <cstdarg>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/Format.h"

namespace {

std::atomic<NfLogSink> g_sink{nullptr};

}  // namespace

void SetNfLogSink(NfLogSink sink) {
    g_sink = sink;
}

void NfLog(LogLevel level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = platform::FormatTextV(format, arguments);
    va_end(arguments);
    if (const NfLogSink sink = g_sink) {
        sink(level, text.c_str());
    } else {
        DebugPrintLine("%s", text.c_str());
    }
}
