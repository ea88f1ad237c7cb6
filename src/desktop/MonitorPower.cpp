#include "desktop/MonitorPower.h"

#include <memory>

#include <X11/Xlib.h>
#include <X11/extensions/dpms.h>

namespace platform {

bool SetMonitorPower(bool on) {
    const std::unique_ptr<Display, int (*)(Display*)> connection(XOpenDisplay(nullptr), XCloseDisplay);
    Display* const display = connection.get();
    int firstEvent, firstError;
    if (!display || !DPMSQueryExtension(display, &firstEvent, &firstError) || !DPMSCapable(display)) return false;

    CARD16 level;
    BOOL isEnabled = False;
    DPMSInfo(display, &level, &isEnabled);
    if (!isEnabled) {
        if (on) return true;
        DPMSSetTimeouts(display, 0, 0, 0);  // the server was not to switch by itself, and still is not
        DPMSEnable(display);
    }
    DPMSForceLevel(display, on ? DPMSModeOn : DPMSModeOff);
    if (on) XResetScreenSaver(display);
    return true;
}

}  // namespace platform
