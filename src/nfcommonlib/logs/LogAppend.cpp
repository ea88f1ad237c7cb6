#include "nfcommonlib/logs/LogAppend.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

bool CLogAppend::Open(const std::string& path) {
    return file_.Open(path, platform::CFile::Mode::Append);
}

void CLogAppend::Printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    PrintV(format, arguments);
    va_end(arguments);
}

void CLogAppend::PrintV(const char* format, va_list arguments) {
    Write(platform::FormatTextV(format, arguments));
}

void CLogAppend::Write(std::string_view text) {
    if (!file_.IsOpen()) return;
    // A full disk loses the line; whoever writes it has better things to do.
    (void)!file_.Write(AddCarriageReturns(text));
}

void CLogAppend::WriteTimestamp() {
    Printf("%s", FormatSystemTimeMs(platform::LocalTimeNow()).c_str());
}
