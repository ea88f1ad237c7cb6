#pragma once

#include <string>

// Writes some 19 s of music that go round without a seam: something between the loudspeakers, and in all octaves.
[[nodiscard]] bool WriteDemoProgramme(const std::string& path);
