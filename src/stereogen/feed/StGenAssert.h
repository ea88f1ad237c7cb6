#pragma once

// Reports a failed internal check of the generator in its exceptions log and in the generator's last error; processing
// goes on. The message must be a literal. Safe on audio threads: another thread writes the file, and of a flood of
// failures only the first lines and a count get there.
void StGenAssert(bool condition, const char* message);
