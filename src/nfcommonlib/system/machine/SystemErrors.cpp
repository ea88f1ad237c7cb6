#include "nfcommonlib/system/machine/SystemErrors.h"

#include "platform/text/ErrorNumbers.h"

std::string FormatSystemError(int code) {
    const std::string text = platform::ErrorText(code);
    return text.starts_with("Unknown error") ? "NULL" : text + "\r";
}
