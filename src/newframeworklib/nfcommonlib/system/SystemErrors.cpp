#include "nfcommonlib/system/SystemErrors.h"

#include "platform/ErrorNumbers.h"

std::string FormatSystemError(int code) {
    const std::string text = platform::ErrorText(code);
    return text.starts_with("Unknown error") ? "NULL" : text + "\r";
}
