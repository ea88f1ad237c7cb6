// Plays the port library of an appliance. It opens at the second try, and tells what was written.

#include <array>
#include <cstdint>

namespace {
int tries = 0;
std::array<int32_t, 0x400> written{};  // plus one, so that 0 means never
}  // namespace

extern "C" int32_t MMPOpen() {
    return ++tries < 2;
}

extern "C" int32_t MMPOutp(int32_t address, int32_t value) {
    return written.at(address) = value + 1;
}

extern "C" int32_t GetWritten(int32_t address) {
    return written.at(address) - 1;
}
