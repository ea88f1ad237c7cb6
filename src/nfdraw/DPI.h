#pragma once

#include <string_view>

namespace nfdraw {

// The resolution that the GUI is laid out for: 96 to 192 dots per inch, one value for the whole process. It is set
// before the first skin or window is made, which keep the sizes that they computed from it.
class CDPI {
public:
    CDPI() = delete;

    static constexpr int kLeastDpi = 96;
    static constexpr int kMostDpi = 192;

    // The option "DPI" of the command line, else the larger of the screen's two. Does nothing once a value is set.
    static void Initialise(std::string_view commandLine, int screenDpiX, int screenDpiY);
    static void SetDpi(int dpi);

    // What design sizes are multiplied by: 1 at 96 dpi, 2 at 192.
    static float GetScale();
    static int Scaled(double designPixels) { return static_cast<int>(designPixels * GetScale()); }
};

}  // namespace nfdraw
