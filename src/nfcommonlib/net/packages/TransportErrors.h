#pragma once

namespace SimpleComm {

// A line for the console or journal of the process.
void PrintTransportError(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace SimpleComm
