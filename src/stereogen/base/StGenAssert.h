#pragma once

#include <functional>
#include <string>

// Notes a failed internal check of the generator; processing goes on. Safe on audio threads. The message must be a
// literal.
void StGenAssert(bool condition, const char* message);

// Hands over one line for each message that failed since the last call, with the number of times when there were
// several. Called now and then by one thread that may write files.
void StGenTakeFailedAsserts(const std::function<void(const std::string& line)>& write);
