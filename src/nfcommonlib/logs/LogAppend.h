#pragma once

#include <cstdarg>
#include <string>
#include <string_view>

#include "platform/files/File.h"

// A text file that is appended to, one piece at a time.
class CLogAppend {
public:
    [[nodiscard]] bool Open(const std::string& path);
    void Close() { file_.Close(); }

    // Nothing when no file is open. Lines end with CR LF in the file.
    void Write(std::string_view text);
    void Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void PrintV(const char* format, va_list arguments);
    void WriteTimestamp();

private:
    platform::CFile file_;
};
