#pragma once

#include "nfcommonlib/logs/LogMgrClient.h"

// Lines of the parameter model and its files, which have no log of their own. Until the program gives them one they go
// to the debug output.
void NfLog(LogLevel level, const char* format, ...) __attribute__((format(printf, 2, 3)));

using NfLogSink = void (*)(LogLevel level, const char* text);
void SetNfLogSink(NfLogSink sink);
